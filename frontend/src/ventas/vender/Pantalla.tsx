import { VisuallyHidden } from '@mantine/core';
import { Fragment, type MouseEvent, useEffect, useSyncExternalStore } from 'react';
import { useSearchParams } from 'wouter';
import { traidos } from '@/nucleo/alMostrador.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { type ConfigVentas, useConfigVentas } from '@/nucleo/comercio.ts';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import { useLector } from '@/nucleo/teclado/lector.ts';
import { Acciones } from './Acciones.tsx';
import { Busqueda } from './Busqueda.tsx';
import { Cobrada } from './Cobrada.tsx';
import { Comprador } from './Comprador.tsx';
import { estaEmpezada } from './cuentas/borrador.ts';
import { sumasDe } from './cuentas/sumas.ts';
import { Foto } from './Foto.tsx';
import { traer } from './mostrador/acciones.tsx';
import { useAdelantadas } from './mostrador/adelantadas.ts';
import { sigueEnPie } from './mostrador/alDia.ts';
import { cobrar, registro, retomarCobro } from './mostrador/cobro.tsx';
import { enOrden, hayTarea, pregunta, tareas } from './mostrador/cola.ts';
import { cerrar, dialogo } from './mostrador/dialogo.ts';
import { entrar, retomarEntradas } from './mostrador/entradas.tsx';
import { borrador, cobrada, guardarCobrada } from './mostrador/estado.ts';
import { ORIGENES } from './mostrador/papeles.tsx';
import { seguirElDia } from './mostrador/tarifas.ts';
import { useMostrarAlCliente } from './mostrador/visor.ts';
import { partesEn } from './pasos.ts';
import { Renglones, TECLAS_DEL_RENGLON } from './Renglones.tsx';
import { Teclas } from './Teclas.tsx';
import { Total } from './Total.tsx';
import clases from './Vender.module.css';

retomarCobro();
retomarEntradas();

export default function Vender() {
  // From the first instant, also while the settings are still being read.
  useLector((codigo) => entrar({ codigo }));
  useLoQueTraen();
  useEffect(() => {
    enOrden(sigueEnPie);
    const dejarDeSeguir = seguirElDia();
    return () => {
      dejarDeSeguir();
      cerrar();
      guardarCobrada();
    };
  }, []);
  const Abierto = useCelda(dialogo);
  useAdelantadas();
  const config = useConfigVentas();
  // The day's first sale may be quicker than the settings too: its keys wait their turn like its scans.
  useAtajos(config.data ? {} : { ...TECLAS_DEL_RENGLON, Enter: cobrar, F9: () => cobrar({ justo: true }) });
  return (
    <>
      <VisuallyHidden component="h1">Vender</VisuallyHidden>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it only keeps a click from taking the focus away. */}
      <div className={clases.vender} data-de-memoria onMouseDown={dejarElFoco}>
        {/* What is typed meanwhile would be half a word, which finds another article. */}
        <Busqueda />
        <Cargado consulta={config}>{(leida) => <Mostrador config={leida} />}</Cargado>
      </div>
      {Abierto && <Abierto alCerrar={cerrar} />}
      <Pregunta />
    </>
  );
}

function Mostrador({ config }: { config: ConfigVentas }) {
  const venta = useCelda(borrador);
  const ultima = useCelda(cobrada);
  const sumas = sumasDe(venta, config);
  const cobrando = useCelda(registro) !== null;
  // What is on its way changes something only where there is nothing to charge yet; any other draws the screen once.
  const nadaQueCobrar = cobrando || venta.renglones.length === 0 || sumas.totalCentavos < 0;
  const enCamino = useSyncExternalStore(tareas.escuchar, () => nadaQueCobrar && hayTarea('entrada'));
  useAtajos(enCamino ? TECLAS_DEL_RENGLON : {});
  const hecha = ultima?.aLaVista ? ultima : null;
  useMostrarAlCliente(venta, sumas, hecha?.venta);
  return (
    <>
      <div className={clases.columna}>
        {hecha ? <Cobrada {...hecha} /> : <Renglones venta={venta} sumas={sumas} />}
      </div>
      <div className={`${clases.columna} ${clases.cuenta}`}>
        <Total sumas={sumas} empezada={venta.renglones.length > 0} enCamino={enCamino} />
        <Comprador venta={venta} config={config} hecha={hecha?.venta} />
        {partesEn('bajoElComprador', { venta, config, hecha: hecha?.venta })}
        <Foto venta={venta} />
        <Teclas />
      </div>
      <Acciones empezada={estaEmpezada(venta) || enCamino} />
    </>
  );
}

/** After a click, Enter must still charge, not press that button again. */
function dejarElFoco(evento: MouseEvent): void {
  const { target, currentTarget } = evento;
  if (target instanceof Element && currentTarget.contains(target) && !target.matches('input'))
    evento.preventDefault();
}

function Pregunta() {
  const { numero, dialogo } = useCelda(pregunta);
  return <Fragment key={numero}>{dialogo}</Fragment>;
}

/** What other screens hand over. The address is put back at once, so that a reload doesn't bring it twice. */
function useLoQueTraen(): void {
  const [parametros, ponerParametros] = useSearchParams();
  const articulos = useCelda(traidos);
  useEffect(() => {
    const origen = ORIGENES.find((uno) => parametros.has(uno));
    if (!origen || location.search === '') return;
    ponerParametros({}, { replace: true });
    traer(origen, Number(parametros.get(origen)));
  }, [parametros, ponerParametros]);
  useEffect(() => {
    if (articulos.length === 0) return;
    traidos.leer().forEach(entrar);
    traidos.poner([]);
  }, [articulos]);
}
