/*
 * Shows what is still to be collected on the plans: one figure for each currency in `pendiente`,
 * then a list by month with pesos and dollars in separate columns. Figures and list read the same
 * answer from the service, so they can't disagree. The figures wait for the data, while the list
 * is given the query itself from the start. Amounts arrive in centavos and are formatted only when
 * drawn.
 */
import type { Cartera as DatosCartera } from '#servidor/lib/rodados/financiacion/cartera.ts';
import { enMayuscula } from '#shared/formato.ts';
import { formatearMoneda, NOMBRE_MONEDA } from '#shared/rodados.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Exportar } from '@/nucleo/componentes/Barra.tsx';
import { Cifra, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Lista } from '@/nucleo/componentes/Lista.tsx';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { formatearMes } from '@/nucleo/formato.ts';
import { Nota } from '@/rodados/comun.tsx';

/**
 * Currencies are not mixed: arrears stand under the balance of their own currency, and zero
 * arrears read 'Nada con atraso' instead of an amount.
 */
export function Cartera() {
  const consulta = useConsulta<DatosCartera>('/financiacion/cartera');
  // Undefined until the answer arrives, hence the guards on the figures and on the count of plans
  // below.
  const cartera = consulta.data;
  return (
    <>
      {cartera && (
        <Columnas minimo={11}>
          {cartera.pendiente.map(({ moneda, saldoCentavos, atrasadoCentavos }) => (
            <Cifra
              key={moneda}
              titulo={`A cobrar en ${NOMBRE_MONEDA[moneda].toLowerCase()}`}
              detalle={
                atrasadoCentavos > 0
                  ? `${formatearMoneda(atrasadoCentavos, moneda)} con atraso`
                  : 'Nada con atraso'
              }
            >
              <Dinero centavos={saldoCentavos} moneda={moneda} />
            </Cifra>
          ))}
        </Columnas>
      )}
      <Lista
        nombre="Cartera por mes"
        conFoco
        consulta={consulta}
        filas={cartera?.porMes}
        clave={(m) => m.mes}
        barra={
          <Nota>
            {cartera && `Planes en curso: ${cartera.planesVigentes}. `}Lo atrasado cuenta en este mes.
          </Nota>
        }
        mas={<Exportar camino="/financiacion/cartera/exportar" />}
        columnas={[
          { titulo: 'Mes', celda: (m) => enMayuscula(formatearMes(m.mes)) },
          { titulo: 'Cuotas', ancho: 6, numero: true, celda: (m) => m.cuotas },
          { titulo: 'Pesos', numero: true, celda: (m) => <Dinero centavos={m.pesosCentavos} /> },
          {
            titulo: 'Dólares',
            numero: true,
            // The currency has to be named here, since a month's row carries two amounts and no
            // `moneda` field; the pesos column relies on the default of `Dinero`.
            celda: (m) => <Dinero centavos={m.dolaresCentavos} moneda="USD" />,
          },
        ]}
        vacio={
          <Vacio
            titulo="No hay cuotas a cobrar"
            texto="Acá se ve cuánto entra cada mes por los planes en curso."
          />
        }
      />
    </>
  );
}
