/*
 * Draws the main tab of a customer's record: a warning when the data came from a phone and awaits
 * a check, then the figures, then what was written down. All three parts work from the same
 * customer, passed in by the caller. The one change that can be made from here is marking the
 * record as checked.
 */
import { Alert, Group, SimpleGrid, Text } from '@mantine/core';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { nombreCondicionReceptor } from '#shared/arca.ts';
import { formatearDia, formatearDinero, formatearNumero } from '#shared/formato.ts';
import { CON_CUENTA } from '#shared/funciones/grupos.ts';
import { DIAS_DE_VISITA } from '@/clientes/datos.ts';
import { puedeFicha } from '@/clientes/direccion.ts';
import { pasaSuTope, tituloSaldo } from '@/clientes/saldo.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConfigSiVende } from '@/nucleo/comercio.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Cifra, Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { formatearFecha, formatearPorcentaje, haceCuanto } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

export function Datos({ cliente }: { cliente: Cliente }) {
  // Whoever may not edit still sees the warning, but without the button that answers it.
  const cambia = puedeFicha(useSesion(), 'editar');
  // The path alone says which customer was checked, so no body is sent. The warning itself follows
  // celularRevisar, and goes away when a customer without that mark is passed in.
  const revisar = useAccion((api) => api.post(`/clientes/${cliente.id}/revisado`), {
    aviso: 'Cliente revisado',
  });
  return (
    <>
      {cliente.celularRevisar && (
        <Alert color="orange" p="xs">
          <Group justify="space-between" gap="xs">
            Lo cargó un preventista desde el celular. Fijate que los datos estén bien.
            {cambia && (
              <Boton size="xs" loading={revisar.ocupada} onClick={revisar.hacer}>
                Están bien
              </Boton>
            )}
          </Group>
        </Alert>
      )}
      <Cifras cliente={cliente} />
      <Anotado cliente={cliente} />
    </>
  );
}

/**
 * The balance is shown without its sign: tituloSaldo receives the signed amount and gives the
 * heading, while Math.abs cleans the figure. A saldoCentavos of -1500 is thus shown as 1500
 * centavos under the heading for a negative balance. A topeCentavos of null leaves out the line
 * about the limit, but a limit of 0 is still written.
 */
function Cifras({ cliente }: { cliente: Cliente }) {
  const { compras, ultimaCompra, saldoCentavos, topeCentavos } = cliente;
  // A balance other than zero is shown even if the shop has none of the CON_CUENTA functions, so
  // that money still pending is not hidden by turning them off.
  const conSaldo = useSesion().tiene(...CON_CUENTA) || saldoCentavos !== 0;
  return (
    <Columnas minimo={11}>
      <Cifra titulo="Compras">{formatearNumero(compras)}</Cifra>
      <Cifra titulo="Última compra" detalle={ultimaCompra && formatearFecha(ultimaCompra)}>
        {ultimaCompra ? haceCuanto(ultimaCompra) : 'Ninguna'}
      </Cifra>
      {conSaldo && (
        <Cifra
          titulo={tituloSaldo(saldoCentavos)}
          color={pasaSuTope(cliente) ? 'red' : undefined}
          detalle={topeCentavos !== null && `Su tope es ${formatearDinero(topeCentavos)}`}
        >
          <Dinero centavos={Math.abs(saldoCentavos)} />
        </Cifra>
      )}
    </Columnas>
  );
}

/** What somebody wrote down; nothing of what is empty. */
function Anotado({ cliente: c }: { cliente: Cliente }) {
  // The configuration may be missing, and a stored id may match nothing in it; in both cases the
  // price list and the seller come out undefined instead of failing. Visit days count from 1 and
  // DIAS_DE_VISITA from 0, hence the subtraction: day 1 reads entry 0. The phone is the one row
  // with a text of its own for when it is null.
  const config = useConfigSiVende();
  return (
    <SimpleGrid cols={2} spacing="xl">
      <div>
        <Dato titulo="Teléfono">{c.telefono ?? 'Sin anotar'}</Dato>
        <Dato titulo="Documento">{c.documento}</Dato>
        <Dato titulo="Frente al IVA">{c.condicionIva && nombreCondicionReceptor(c.condicionIva)}</Dato>
        <Dato titulo="Sus pedidos">{c.facturaSiempre && 'Se facturan siempre'}</Dato>
        <Dato titulo="Dirección">{c.direccion}</Dato>
        <Dato titulo="Cumpleaños">{c.nacimiento && formatearDia(c.nacimiento)}</Dato>
        <Dato titulo="Descuento fijo">
          {c.descuentoPorcentaje && formatearPorcentaje(c.descuentoPorcentaje)}
        </Dato>
        <Dato titulo="Talle">{c.talle}</Dato>
        <Dato titulo="Mascotas">{c.mascotas.map((m) => m.nombre).join(', ')}</Dato>
        <Dato titulo="Lista de precios">{config?.listas.find((l) => l.id === c.listaId)?.nombre}</Dato>
        <Dato titulo="Zona">{c.zona}</Dato>
        <Dato titulo="Días de visita">{c.diasVisita.map((dia) => DIAS_DE_VISITA[dia - 1]).join(', ')}</Dato>
        <Dato titulo="Preventista">{config?.vendedores.find((v) => v.id === c.preventistaId)?.nombre}</Dato>
      </div>
      {c.notas && (
        <Text size="sm" p="sm" bg="var(--fondo)" bdrs="md" className="escrito">
          {c.notas}
        </Text>
      )}
    </SimpleGrid>
  );
}
