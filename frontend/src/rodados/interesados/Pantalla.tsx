/*
 * Lists the people asking for a vehicle and opens one of them, or the form for a new one, over
 * that list. The chosen view and the search text shape the request, and a second pass here narrows
 * what came back before it reaches the table. The URL decides which card is open, while the form
 * for a new person depends on local state; saving it moves to the address of the person saved.
 */
import { IconUserSearch } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation, useRoute } from 'wouter';
import type { Interesado } from '#servidor/lib/rodados/interesados.ts';
import { ESTADOS_INTERESADO_ABIERTOS, NOMBRE_ESTADO_INTERESADO, textoBusca } from '#shared/agencia.ts';
import { enMayuscula, formatearDia, juntar } from '#shared/formato.ts';
import { formatearMoneda, LIMITE } from '#shared/rodados.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, Filtros } from '@/nucleo/componentes/Barra.tsx';
import { Boton, BotonNuevo } from '@/nucleo/componentes/Boton.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Insignia } from '@/nucleo/componentes/Insignia.tsx';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { useVista } from '@/nucleo/componentes/vistas.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Cuantas, EnRojo, hoy, NoEncontramos } from '@/rodados/comun.tsx';
import { FichaInteresado, FormularioInteresado } from './FichaInteresado.tsx';

/**
 * Holds from the planned day onwards, so an overdue call counts like today's, provided the state
 * is still an open one and a day was set. The view for today and the red in the Llamar column both
 * use it, so they agree.
 */
const tocaLlamar = ({ estado, proximoContacto }: Interesado) =>
  ESTADOS_INTERESADO_ABIERTOS.includes(estado) && proximoContacto !== null && proximoContacto <= hoy();

const VISTAS = {
  abiertos: { titulo: 'Abiertos', va: () => true },
  hoy: { titulo: 'Para llamar hoy', va: tocaLlamar },
  conUnidades: { titulo: 'Con unidades', va: (i: Interesado) => i.coincidencias.length > 0 },
  todos: { titulo: 'Con los cerrados', va: () => true },
};

export default function Interesados() {
  const anota = useSesion().puede('interesados', 'editar');
  const [, ir] = useLocation();
  // Null unless the address has an id, and then no card is drawn. The id is also the card's key,
  // so going from one person to another starts a new card instead of carrying over its state.
  const [, abierto] = useRoute<{ id: string }>('/interesados/:id');
  const [vista, setVista] = useVista(VISTAS, 'abiertos');
  const [q, setQ] = useState('');
  const [anotando, setAnotando] = useState(false);
  const consulta = useConsulta<Interesado[]>(
    '/interesados',
    { q: q.trim(), todos: vista === 'todos' },
    { conservar: true, cada: 60_000 },
  );
  // Undefined until there is data, which the footer counts as 0. The footer checks the limit
  // against consulta.data and not these rows: a full answer of which the view keeps 3 is still a
  // cut one.
  const filas = consulta.data?.filter(VISTAS[vista].va);
  const abrir = ({ id }: Interesado) => ir(`/interesados/${id}`);
  return (
    <Pagina
      titulo="Interesados"
      acciones={anota && <BotonNuevo onClick={() => setAnotando(true)}>Nuevo interesado</BotonNuevo>}
    >
      <Lista
        nombre="Interesados"
        consulta={consulta}
        filas={filas}
        filtro={`${vista} ${q}`}
        clave={(i) => i.id}
        columnas={COLUMNAS}
        alAbrir={abrir}
        barra={
          <>
            <Buscador valor={q} alCambiar={setQ} ayuda="Nombre, teléfono, marca o modelo" />
            <Filtros
              nombre="Mostrar"
              valor={vista}
              alCambiar={setVista}
              opciones={(['abiertos', 'hoy', 'conUnidades', 'todos'] as const).map((valor) => ({
                valor,
                titulo: VISTAS[valor].titulo,
              }))}
            />
          </>
        }
        pie={
          <Cuantas
            cuantas={filas?.length ?? 0}
            nombres={['interesado', 'interesados']}
            cortadaEn={consulta.data?.length === LIMITE.interesados && LIMITE.interesados}
          />
        }
        vacio={
          q ? (
            <NoEncontramos buscado={q} />
          ) : (
            <Vacio
              icono={IconUserSearch}
              titulo="No hay nadie en esta lista"
              texto="Anotá a quien pregunta y qué busca: cuando entra una unidad que le sirve, te avisamos."
            >
              {anota && <Boton onClick={() => setAnotando(true)}>Anotar un interesado</Boton>}
            </Vacio>
          )
        }
      />
      {abierto && (
        <FichaInteresado key={abierto.id} id={Number(abierto.id)} alCerrar={() => ir('/interesados')} />
      )}
      {anotando && <FormularioInteresado alCerrar={() => setAnotando(false)} alGuardar={abrir} />}
    </Pagina>
  );
}

const COLUMNAS: Columna<Interesado>[] = [
  { titulo: 'Quién', minimo: 10, celda: (i) => <Doble detalle={i.telefono}>{i.nombre}</Doble> },
  {
    titulo: 'Busca',
    minimo: 11,
    celda: (i) => (
      <Doble
        detalle={juntar(
          i.presupuestoCentavos && `Hasta ${formatearMoneda(i.presupuestoCentavos, i.moneda)}`,
          i.entregaUsado && 'Entrega un usado',
        )}
      >
        {enMayuscula(textoBusca(i))}
      </Doble>
    ),
  },
  {
    titulo: 'Le sirve',
    minimo: 11,
    // With three matches it shows the first and «Y 2 más»; with one there is no second line, and
    // with none the cell is empty.
    celda: ({ coincidencias: [primera, ...otras] }) =>
      primera && <Doble detalle={otras.length > 0 && `Y ${otras.length} más`}>{primera.nombre}</Doble>,
  },
  {
    titulo: 'Llamar',
    ancho: 7,
    // A closed person keeps the day on show but not in red, since tocaLlamar asks for an open
    // state.
    celda: (i) =>
      i.proximoContacto && (
        <EnRojo si={tocaLlamar(i)}>
          {i.proximoContacto === hoy() ? 'Hoy' : formatearDia(i.proximoContacto)}
        </EnRojo>
      ),
  },
  { titulo: 'Estado', ancho: 8.5, celda: (i) => <Insignia estado={NOMBRE_ESTADO_INTERESADO[i.estado]} /> },
];
