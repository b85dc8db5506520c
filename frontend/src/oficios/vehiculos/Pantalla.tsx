/*
 * The vehicles screen: a searchable list, with the record of one vehicle or the form for a new one
 * on top. The address decides which record is open, and whether the service list takes the
 * screen's place, while the search text and the draft of a new vehicle live in local state.
 * Opening a row just changes the address, and the record is drawn from it. The same draft serves
 * the blank form and the ones prefilled from a search that found nothing.
 */
import { IconBell, IconCar } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation, useRoute } from 'wouter';
import type { Vehiculo } from '#servidor/lib/oficios/vehiculos.ts';
import { Destinatario } from '@/clientes/envios.tsx';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador } from '@/nucleo/componentes/Barra.tsx';
import { Boton, BotonNuevo } from '@/nucleo/componentes/Boton.tsx';
import { SinHallazgos, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { formatearCuantos } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { leerAntesDeMandar } from '@/nucleo/teclado/enLectura.ts';
import { PATENTE, ULTIMA_VISITA, VEHICULO } from './columnas.tsx';
import { porAgregar } from './ElegirVehiculo.tsx';
import { FichaVehiculo } from './FichaVehiculo.tsx';
import { type DelNuevo, FormularioVehiculo } from './FormularioVehiculo.tsx';
import { Service } from './Service.tsx';

/** The service's list stops here. */
const MAXIMO = 300;

/**
 * `service` sits where an id would in the same route, so it is told apart here, before the value
 * is turned into a number further down. Without a second segment `cual` is undefined and the list
 * shows with no record open.
 */
export default function Pantalla() {
  const [, ruta] = useRoute<{ cual: string }>('/vehiculos/:cual');
  return ruta?.cual === 'service' ? <Service /> : <Vehiculos abierto={ruta?.cual} />;
}

function Vehiculos({ abierto }: { abierto?: string }) {
  const { puede, tiene } = useSesion();
  const [, ir] = useLocation();
  const [buscado, buscar] = useState('');
  // Undefined keeps the form closed. An empty object is truthy, so it opens the form blank.
  const [nuevo, setNuevo] = useState<DelNuevo>();
  // Trimmed, so that spaces alone ask for the same as no search; the choice between the two empty
  // states trims as well.
  const consulta = useConsulta<Vehiculo[]>('/vehiculos', { q: buscado.trim() }, { conservar: true });
  // Counts as 0 until data arrives. Reaching `MAXIMO` exactly is read as a list cut short, so 300
  // rows bring the hint to search and 299 show a plain count.
  const cuantos = consulta.data?.length ?? 0;
  const abrir = ({ id }: Vehiculo) => ir(`/vehiculos/${id}`);
  // False without the permission, so `crear &&` hides each button that adds a vehicle, and
  // otherwise this is the handler itself.
  const crear = puede('clientes', 'editar') && (() => setNuevo({}));
  return (
    <Pagina
      titulo="Vehículos"
      acciones={
        <>
          {tiene('aviso_service') && (
            <Boton icono={IconBell} tecla="F6" onClick={() => ir('/vehiculos/service')}>
              Les toca el service
            </Boton>
          )}
          {crear && <BotonNuevo onClick={crear}>Nuevo vehículo</BotonNuevo>}
        </>
      }
    >
      <Lista
        nombre="Vehículos"
        consulta={consulta}
        filas={consulta.data}
        filtro={buscado}
        clave={(v) => v.id}
        alAbrir={abrir}
        barra={<Buscador valor={buscado} alCambiar={buscar} ayuda="Buscar por patente, modelo o dueño" />}
        columnas={[
          PATENTE,
          VEHICULO,
          { titulo: 'Dueño', celda: (v) => <Destinatario nombre={v.cliente} telefono={v.telefono} /> },
          ULTIMA_VISITA,
        ]}
        pie={
          cuantos === MAXIMO
            ? `Los últimos ${MAXIMO} que vinieron: a los demás, buscalos.`
            : formatearCuantos(cuantos, 'vehículo')
        }
        vacio={
          buscado.trim() ? (
            <SinHallazgos buscado={buscado}>
              {crear &&
                porAgregar(buscado.trim()).map(({ titulo, conLoSuyo }, lugar) => (
                  <Boton
                    key={titulo}
                    tecla={lugar === 0 ? 'F2' : undefined}
                    onClick={() => leerAntesDeMandar(conLoSuyo().then(setNuevo))}
                  >
                    {titulo}
                  </Boton>
                ))}
            </SinHallazgos>
          ) : (
            <Vacio
              icono={IconCar}
              titulo="Todavía no hay vehículos"
              texto="Cada uno queda anotado la primera vez que viene, con todo lo que se le hace."
            >
              {crear && <Boton onClick={crear}>Agregar un vehículo</Boton>}
            </Vacio>
          )
        }
      />
      {abierto && <FichaVehiculo key={abierto} id={Number(abierto)} alCerrar={() => ir('/vehiculos')} />}
      {nuevo && <FormularioVehiculo {...nuevo} alGuardar={abrir} alCerrar={() => setNuevo(undefined)} />}
    </Pagina>
  );
}
