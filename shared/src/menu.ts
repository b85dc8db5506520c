/** What each person changed in their menu. */
export interface Menu {
  /** Ids of the screens the person hid. */
  readonly ocultas: readonly string[];
  /** Ids of the screens in the person's own order. */
  readonly orden: readonly string[];
  readonly angosto: boolean;
}

export const MENU_INICIAL: Menu = { ocultas: [], orden: [], angosto: false };
export const PANTALLAS_FIJAS_MENU: readonly string[] = ['inicio'];
export const ID_PANTALLA = /^[a-z0-9-]{1,40}$/;
export const MAX_IDS = 120;

export function limpiarMenu(valor: unknown): Menu {
  const { ocultas, orden, angosto }: { [Campo in keyof Menu]?: unknown } =
    typeof valor === 'object' && valor ? valor : {};
  return {
    ocultas: idsPantalla(ocultas).filter((id) => !PANTALLAS_FIJAS_MENU.includes(id)),
    orden: idsPantalla(orden),
    angosto: angosto === true,
  };
}

function idsPantalla(valor: unknown): string[] {
  if (!Array.isArray(valor)) return [];
  const ids = valor.filter((id): id is string => typeof id === 'string' && ID_PANTALLA.test(id));
  return [...new Set(ids)].slice(0, MAX_IDS);
}
