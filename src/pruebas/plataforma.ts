import { type Plataforma, type Remitente, usarPlataforma } from '../plataforma/index.ts';

/** Only the members that a test gives: using any other fails by its name. */
export function enParte<T extends object>(miembros: Partial<T>): T {
  const get = (_: T, nombre: string | symbol) => {
    if (nombre in miembros) return Reflect.get(miembros, nombre);
    throw new Error(`La prueba no esperaba ${String(nombre)}`);
  };
  return new Proxy<T>(Object.create(null), { get });
}

/** A desktop for the rules that no browser here can show. Gives what asks on its channels. */
export function plataformaDePrueba(miembros: Partial<Plataforma>) {
  const canales = new Map<string, Parameters<Plataforma['atender']>[1]>();
  usarPlataforma(
    enParte<Plataforma>({ ...miembros, atender: (canal, responder) => canales.set(canal, responder) }),
  );
  return async (canal: string, direccion = 'http://propia/', ...argumentos: unknown[]) => {
    const sobre = await canales.get(canal)?.(enParte<Remitente>({ direccion }), argumentos);
    return sobre && 'valor' in sobre ? sobre.valor : sobre;
  };
}
