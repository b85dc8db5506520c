/*
 * The form that sets up a new shop: its name, its trade, the owner's name and a PIN, sent in a
 * single post whose answer goes to `alEntrar`, so that setting up ends signed in. Choosing a trade
 * changes the panel that tells which functions it brings. Two buttons lead elsewhere instead, for
 * a PC that is one more till or a shop that already exists, and both leave through `irse`.
 */
import { Group, Input, Stack, Text, TextInput } from '@mantine/core';
import {
  type Icon,
  IconBike,
  IconBuildingStore,
  IconCandy,
  IconCar,
  IconCashRegister,
  IconCloudDownload,
  IconDroplet,
  IconEngine,
  IconHammer,
  IconPaw,
  IconShirt,
  IconShoppingCart,
  IconSparkles,
  IconSpray,
  IconTruckDelivery,
  IconWash,
} from '@tabler/icons-react';
import type { KeyboardEvent } from 'react';
import { NOMBRE_Y_APELLIDO } from '#shared/limites.ts';
import { RUBROS, RUBROS_DISPONIBLES, type Rubro } from '#shared/rubros.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { Boton, Tecla } from '@/nucleo/componentes/Boton.tsx';
import { Rechazo } from '@/nucleo/componentes/Estados.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { ListaDeFunciones } from '@/nucleo/componentes/ListaDeFunciones.tsx';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import clases from '@/nucleo/componentes/Portada.module.css';
import { Portada } from '@/nucleo/componentes/Portada.tsx';
import { irse } from '@/nucleo/componentes/salida.ts';
import type { Ingreso } from '@/nucleo/sesion/sesion.ts';
import { usePinNuevo } from './pinNuevo.tsx';

/**
 * Mapped over `Rubro`, so a trade added there without an icon here doesn't compile.
 */
const ICONOS: { readonly [R in Rubro]: Icon } = {
  kiosco: IconCandy,
  ropa: IconShirt,
  ferreteria: IconHammer,
  general: IconBuildingStore,
  petshop: IconPaw,
  rodados: IconCar,
  lubricentro: IconDroplet,
  taller: IconEngine,
  chapa: IconSpray,
  estetica: IconSparkles,
  supermercado: IconShoppingCart,
  distribuidora: IconTruckDelivery,
  lavadero: IconWash,
  bicicleteria: IconBike,
};

interface Props {
  alEntrar(ingreso: Ingreso): void;
  alConectar(): void;
  /** Absent where there is no online service to recover a shop from. */
  alRecuperar?(): void;
}

export default function PrimeraConfiguracion({ alEntrar, alConectar, alRecuperar }: Props) {
  // `rubro` starts out absent: no radio is checked and the panel invites to choose. The form can't
  // be sent like that, because `required` on the first radio holds for the whole group that shares
  // its name.
  const f = useFormulario<{ comercio: string; rubro?: Rubro; dueno: string }>({ comercio: '', dueno: '' });
  const pin = usePinNuevo();
  // The PIN is read inside the action, so two that differ throw before the post. A refusal by the
  // server is not passed to `pin.rechazar` here, and the PIN fields keep what was typed.
  const configurar = useAccion(
    (api) => api.post<Ingreso>('/primera-configuracion', { ...f.datos, pin: pin.leer() }),
    {
      enFormulario: true,
      alTerminar: alEntrar,
    },
  );
  return (
    <Portada
      titulo="Te damos la bienvenida"
      texto="Contanos de tu comercio y empezá a vender. Todo se puede cambiar después."
      ancho={54}
      accion={
        <Group gap="xs" justify="flex-end">
          <Boton icono={IconCashRegister} onClick={() => irse(alConectar)}>
            Es otra caja
          </Boton>
          {alRecuperar && (
            <Boton icono={IconCloudDownload} onClick={() => irse(alRecuperar)}>
              Ya usaba Torvelo
            </Boton>
          )}
        </Group>
      }
      alEnviar={configurar.hacer}
    >
      <TextInput label="Nombre del comercio" required autoFocus {...f.texto('comercio')} />
      <div>
        <Input.Label id="rubro" labelElement="div">
          ¿De qué es?
        </Input.Label>
        <div role="radiogroup" aria-labelledby="rubro" className={clases.rubros} onKeyDown={elegirRubro}>
          {RUBROS_DISPONIBLES.map((rubro, lugar) => {
            // The list comes from `RUBROS_DISPONIBLES`, so a trade can have an icon and a name
            // without being offered.
            const Icono = ICONOS[rubro];
            return (
              <label key={rubro} className={clases.opcion}>
                <input
                  type="radio"
                  name="rubro"
                  required={lugar === 0}
                  checked={rubro === f.datos.rubro}
                  onChange={() => f.cambiar({ rubro })}
                />
                <Icono size="1.25rem" aria-hidden />
                {RUBROS[rubro].nombre}
              </label>
            );
          })}
        </div>
      </div>
      <LoQueTrae rubro={f.datos.rubro} />
      <Columnas minimo={20}>
        <TextInput
          label="Tu nombre y apellido"
          required
          pattern={NOMBRE_Y_APELLIDO}
          description="Vas a ser quien administra el sistema."
          {...f.texto('dueno')}
        />
        {pin.campos}
      </Columnas>
      <Rechazo error={configurar.error} />
      <Boton
        type="submit"
        variant="filled"
        size="md"
        loading={configurar.ocupada}
        rightSection={<Tecla>Enter</Tecla>}
      >
        Crear mi comercio
      </Boton>
    </Portada>
  );
}

/**
 * Steps in rows; `elegirRubro` multiplies them by the number of columns. Keys that are not here,
 * left and right among them, stay with the browser.
 */
const FILAS: Readonly<Record<string, number>> = { ArrowUp: -1, ArrowDown: 1 };

/** Enter takes the one that is framed, and up and down lead to the row above or below. */
function elegirRubro(evento: KeyboardEvent<HTMLElement>): void {
  const { key, target, currentTarget } = evento;
  if (!(target instanceof HTMLInputElement)) return;
  // A real click makes React's `onChange` run, which setting `checked` by hand would not.
  if (key === 'Enter' && !target.checked) target.click();
  const fila = FILAS[key];
  if (fila === undefined) return;
  // Without this the browser would also move by one radio, on top of the jump by a row.
  evento.preventDefault();
  // The computed value lists one width per column, whatever the stylesheet says, so the count
  // follows the width of the window. Four columns read like "150px 150px 150px 150px" and give 4:
  // down from index 5 goes to 9, and up goes to 1.
  const porFila = getComputedStyle(currentTarget).gridTemplateColumns.split(' ').length;
  const rubros = [...currentTarget.querySelectorAll('input')];
  // Past either end the index finds nothing, and the choice stays: with four columns, up from
  // index 2 asks for -2. Nothing wraps round, and a short last row can leave no place below.
  const destino = rubros[rubros.indexOf(target) + fila * porFila];
  destino?.focus();
  destino?.click();
}

/**
 * The minimum height keeps the fields below from jumping much as the list changes, and `aria-live`
 * has the new text read out while the focus stays on the radios.
 */
function LoQueTrae({ rubro }: { rubro: Rubro | undefined }) {
  const funciones = rubro ? RUBROS[rubro].funciones : [];
  return (
    <Stack
      gap="0.375rem"
      bg="var(--fondo)"
      p="sm"
      bdrs="md"
      mih="5.75rem"
      justify="center"
      aria-live="polite"
    >
      <Text size="sm" c="dimmed">
        {rubro
          ? 'Además de vender y llevar la caja y el stock, vas a tener:'
          : 'Elegí un rubro para ver qué trae.'}
      </Text>
      <ListaDeFunciones funciones={funciones} />
    </Stack>
  );
}
