/*
 * Edits the shop's benefits for its customers: points, birthday discount and fixed discount. The
 * settings are read in one request and split into three Ajustes, each with a draft and a way to
 * save just its group. Puntos and Cumpleanos draw from the draft and not from what is saved, so
 * the fields shown and the worked-out percentage follow what is being typed.
 */
import { Switch, Text, Textarea } from '@mantine/core';
import type { ConfigFrecuentes } from '#shared/frecuentes.ts';
import type { Api } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Ajustes, type Borrador } from '@/nucleo/componentes/Ajustes.tsx';
import { CampoDinero, CampoNumero, CampoPorcentaje } from '@/nucleo/componentes/Campos.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { Columnas, Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { formatearPorcentaje } from '@/nucleo/formato.ts';

/**
 * The same path reads the settings and saves each group.
 */
const CAMINO = '/clientes/frecuentes/config';

/** While they are being typed, numbers may be missing. */
type Escrito<T> = { [Clave in keyof T]: T[Clave] extends number ? number | null : T[Clave] };
/**
 * Numbers such as puntosParaCanje admit null, so that a field can be emptied while typing; activo
 * keeps its type.
 */
type DatosPuntos = Escrito<ConfigFrecuentes['puntos']>;
/**
 * Here porcentaje can be null while it is typed, and mensaje stays as it was.
 */
type DatosCumpleanos = Escrito<ConfigFrecuentes['cumpleanos']>;

/**
 * Called with a group, it returns the function that Ajustes uses to save. guardar('puntos') sends
 * { puntos: datos } and leaves the other groups out of the body. The data is unknown so that one
 * function fits the three kinds of draft.
 */
const guardar = (grupo: keyof ConfigFrecuentes) => (api: Api, datos: unknown) =>
  api.put(CAMINO, { [grupo]: datos });

export function Frecuentes() {
  // The hook is written inside the JSX but runs on every render of Frecuentes, with no condition
  // before it, as React requires. The fixed discount has only a switch and no number to type, so
  // its draft uses the plain type without Escrito.
  return (
    <Cargado consulta={useConsulta<ConfigFrecuentes>(CAMINO)}>
      {({ puntos, cumpleanos, descuentoFijo }) => (
        <>
          <Ajustes<DatosPuntos> guardado={puntos} guardar={guardar('puntos')}>
            {(f) => <Puntos {...f} />}
          </Ajustes>
          <Ajustes<DatosCumpleanos> guardado={cumpleanos} guardar={guardar('cumpleanos')}>
            {(f) => <Cumpleanos {...f} />}
          </Ajustes>
          <Ajustes<ConfigFrecuentes['descuentoFijo']>
            guardado={descuentoFijo}
            guardar={guardar('descuentoFijo')}
          >
            {(f) => (
              <Tarjeta
                titulo="Descuento fijo"
                ayuda="El porcentaje de cada cliente se carga en su ficha."
                acciones={<Switch size="md" aria-label="Usar el descuento fijo" {...f.marca('activo')} />}
              />
            )}
          </Ajustes>
        </>
      )}
    </Cargado>
  );
}

function Puntos(f: Borrador<DatosPuntos>) {
  const { activo, pesosPorPuntoCentavos, puntosParaCanje, valorCanjeCentavos } = f.datos;
  // What has to be spent to earn one redemption. At 100000 centavos a point and 50 points it is
  // 5000000; if the redemption takes off 250000, the customer gets back 100 * 250000 / 5000000, or
  // 5 %. A missing number counts as 0, and with 0 the sentence is hidden, which also keeps the
  // division from having a zero below.
  const paraUnCanje = (pesosPorPuntoCentavos ?? 0) * (puntosParaCanje ?? 0);
  // Turning the points off hides the fields, but nothing here clears their values in the draft.
  return (
    <Tarjeta
      titulo="Puntos"
      ayuda="Cada compra suma puntos, que se canjean por un descuento. Si los apagás, nadie pierde los suyos."
      acciones={<Switch size="md" aria-label="Usar los puntos" {...f.marca('activo')} />}
    >
      {activo && (
        <Columnas minimo={9}>
          <CampoDinero label="Un punto cada" {...f.campo('pesosPorPuntoCentavos')} />
          <CampoNumero label="Puntos para canjear" {...f.campo('puntosParaCanje')} />
          <CampoDinero label="El canje descuenta" {...f.campo('valorCanjeCentavos')} />
        </Columnas>
      )}
      {activo && paraUnCanje > 0 && valorCanjeCentavos !== null && (
        <Text size="sm">
          Quien compra por <Dinero centavos={paraUnCanje} /> gana <Dinero centavos={valorCanjeCentavos} />: le
          devolvés el <b>{formatearPorcentaje((100 * valorCanjeCentavos) / paraUnCanje, 1)}</b>.
        </Text>
      )}
    </Tarjeta>
  );
}

/**
 * The greeting stays outside the activo condition because it is sent with or without a discount:
 * saludo uses mensaje whenever there is one, and mentions the discount only in its own default
 * text.
 */
function Cumpleanos(f: Borrador<DatosCumpleanos>) {
  // The {nombre} in the description is literal text, the very mark that saludo looks for, so the
  // two have to change together.
  return (
    <Tarjeta
      titulo="Descuento de cumpleaños"
      ayuda="Una vez por año, para quien tiene su cumpleaños en la ficha."
      acciones={<Switch size="md" aria-label="Usar el descuento de cumpleaños" {...f.marca('activo')} />}
    >
      {f.datos.activo && (
        <Columnas minimo={9}>
          <CampoPorcentaje label="Descuento" decimales={0} {...f.campo('porcentaje')} />
          <CampoNumero label="Días antes y después" {...f.campo('dias')} />
        </Columnas>
      )}
      <Textarea
        label="Saludo por WhatsApp"
        description="Escribí {nombre} donde va el nombre del cliente. Si lo dejás vacío, te proponemos uno."
        rows={3}
        {...f.texto('mensaje')}
      />
    </Tarjeta>
  );
}
