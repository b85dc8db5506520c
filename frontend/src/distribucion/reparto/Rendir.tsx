/*
 * Records what happened at one stop: the outcome, what came back, what was paid and which empties
 * were returned. One form object holds it all, and the parts for returns, cheques and containers
 * read from it and write back through it. The amount kept and the amount missing are worked out
 * again from that object on each render, so the foot follows the typing. On sending, the form is
 * converted to the server's input, and the panel closes when the action ends.
 */
import { Alert, Checkbox, Fieldset, Group, NativeSelect, Text, TextInput } from '@mantine/core';
import { IconCash, IconPlus, IconX } from '@tabler/icons-react';
import { useState } from 'react';
import type { Envase } from '#servidor/lib/distribucion/envases.ts';
import type { HojaDeRuta, Parada } from '#servidor/lib/distribucion/reparto/ficha.ts';
import {
  MOTIVOS_DEVOLUCION,
  motivoDevolucion,
  proximoDiaEntrega,
  RESULTADOS_PARADA,
  siSeEntregoAnulada,
} from '#shared/distribuidora.ts';
import { formatearDinero, formatearNumero, redondear } from '#shared/formato.ts';
import { CamposCheque, chequeNuevo } from '@/caja/CamposCheque.tsx';
import { decirDespues } from '@/clientes/saldo.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton, BotonIcono } from '@/nucleo/componentes/Boton.tsx';
import { CampoCantidad, CampoDinero } from '@/nucleo/componentes/Campos.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import clases from '@/nucleo/componentes/Ficha.module.css';
import { type Formulario, useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Doble } from '@/nucleo/componentes/Lista.tsx';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { decirDia, formatearCantidad } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { PASOS_ENTRE_CAMPOS, pasarDeCampo } from '@/nucleo/teclado/campos.ts';
import { cobrado, entradaDe, type Rendicion, rendicionDe, seQueda, type Vuelta } from './rendicion.ts';
import { decirInforme } from './textos.ts';

/**
 * The order here is the order of the buttons. As constants, the ids are literal types, which lets
 * them index the table of outcomes.
 */
const TECLAS = [
  ['entregado', 'F6'],
  ['parcial', 'F7'],
  ['no_entregado', 'F8'],
] as const;

/**
 * Reasons that do not return the goods to stock say so in their label, so the loss is known before
 * choosing.
 */
const MOTIVOS = MOTIVOS_DEVOLUCION.map(({ id, nombre, aStock }) => ({
  value: id,
  label: aStock ? nombre : `${nombre} (se pierde)`,
}));

/**
 * The parts share the parent's form and keep no values of their own, so what they change is
 * included in the totals and in what is sent.
 */
interface PropsParte {
  f: Formulario<Rendicion>;
  parada: Parada;
}

/** Delivered and paid in cash is F4 and Enter; everything else is at hand. */
export function Rendir({ hoja, parada, alCerrar }: { hoja: HojaDeRuta; parada: Parada; alCerrar(): void }) {
  // Cheques and containers are parts that can be switched off; each section is drawn only if the
  // session has it.
  const { tiene } = useSesion();
  // The starting values are derived from the stop through a function.
  const f = useFormulario(() => rendicionDe(parada));
  // Focus follows the outcome: cash when delivered, the first quantity when partial, the reason
  // when not delivered. React would write a false data attribute as the text "false", so undefined
  // is used to leave it out.
  const { resultado, efectivo } = f.datos;
  const { cliente, informe, ventaAnulada, cajaContada, deudaAnteriorCentavos: debia } = parada;
  // The form is converted when the request is made, not when the panel opens, so the latest values
  // are sent.
  const rendir = useAccion(
    (api) => api.post(`/reparto/${hoja.id}/paradas/${parada.id}/rendir`, entradaDe(f.datos)),
    {
      aviso: `${cliente}: ${RESULTADOS_PARADA[resultado].dicho}`,
      deshacer: true,
      enFormulario: true,
      alTerminar: alCerrar,
    },
  );
  // It depends on the outcome and the returns in the form, so changing either one moves both the
  // foot and what F4 fills in.
  const aPagar = seQueda(f.datos, parada);
  // In cents, negative when more was collected than is due. F4 adds it to the cash: 4000 in cash
  // with 6000 missing gives 10000. With no cash and -2000 missing, the result is held at 0 and
  // then becomes null, so the field stays empty. The foot adds the earlier debt: 5000 owed and
  // 6000 missing are passed on as 11000.
  const falta = aPagar - cobrado(f.datos);
  return (
    <Panel
      titulo={`Rendir la parada de ${cliente}`}
      subtitulo={`Pedido N.º ${parada.pedidoNumero} por ${formatearDinero(parada.totalCentavos)}${debia > 0 ? ` · Debía ${formatearDinero(debia)}` : ''}`}
      ancho={46}
      alCerrar={alCerrar}
      enviar={{ texto: 'Rendir', ...rendir }}
      pie={
        <Text size="sm" mr="auto" role="status">
          <b>Se queda con {formatearDinero(aPagar)}.</b>
          <br />
          {decirDespues(debia + falta)}
        </Text>
      }
    >
      {informe && (
        <Alert p="xs" role="note">
          {informe.chofer} anotó: {decirInforme(informe, parada)}
        </Alert>
      )}
      {ventaAnulada && (
        <Alert color="orange" p="xs" role="note">
          Su venta se anuló y la mercadería ya volvió al stock.{' '}
          {siSeEntregoAnulada({ cajaContada, conInforme: informe !== null })}
        </Alert>
      )}
      <Group gap="xs" grow role="group" aria-label="Qué pasó">
        {TECLAS.map(([cual, tecla]) => (
          <Boton
            key={cual}
            tecla={tecla}
            variant={cual === resultado ? 'filled' : 'default'}
            aria-pressed={cual === resultado}
            onClick={() => f.cambiar({ resultado: cual })}
          >
            {RESULTADOS_PARADA[cual].nombre}
          </Boton>
        ))}
      </Group>
      {resultado === 'parcial' && <Vueltas f={f} parada={parada} />}
      {resultado === 'no_entregado' && (
        <Group gap="md" align="end">
          {!ventaAnulada && <NativeSelect autoFocus label="Por qué" data={MOTIVOS} {...f.texto('motivo')} />}
          <Checkbox
            mb="0.5rem"
            label={`Vuelve a Preparados y sale de nuevo (${decirDia(proximoDiaEntrega()).toLowerCase()})`}
            {...f.marca('reprogramar')}
          />
        </Group>
      )}
      <Group gap="xs" align="end" wrap="nowrap">
        <CampoDinero
          flex={1}
          label="Cobró en efectivo"
          data-autofocus={resultado === 'entregado' || undefined}
          {...f.campo('efectivo')}
        />
        <CampoDinero flex={1} label="Por transferencia" {...f.campo('transferencia')} />
        <Boton
          icono={IconCash}
          tecla="F4"
          onClick={() => f.cambiar({ efectivo: Math.max(0, (efectivo ?? 0) + falta) || null })}
        >
          Pagó el pedido
        </Boton>
      </Group>
      {tiene('cheques') && <Cheques f={f} parada={parada} />}
      {tiene('envases') && <Envases f={f} parada={parada} />}
      <TextInput label="Notas" maxLength={200} {...f.texto('notas')} />
    </Panel>
  );
}

function Vueltas({ f, parada }: PropsParte) {
  const { vuelven } = f.datos;
  // Rows are addressed by position because one item can take several rows; going by item id would
  // change them all. The map builds a new array and leaves the other rows as they are.
  const cambiar = (lugar: number, cambios: Partial<Vuelta>) =>
    f.cambiar({ vuelven: vuelven.map((v, i) => (i === lugar ? { ...v, ...cambios } : v)) });
  // The plus button inserts an empty row for the same item right after the current one, so its
  // reasons stay together. It needs a quantity first, and so does the reason. A reason that is not
  // recognised leaves the previous one in place.
  return (
    <ul className={clases.filas} aria-label="Qué volvió">
      {vuelven.map(({ itemId, cantidad, motivo }, lugar) => {
        const item = parada.items.find((i) => i.id === itemId);
        // A row whose item is not in the stop is not drawn, though it stays in the form.
        if (!item) return null;
        const { nombre, unidad } = item;
        // What was already returned no longer counts as carried: 12 with 2 returned leaves 10, and
        // a quantity above 10 is marked. The rounding is there because decimal subtraction is
        // inexact: 0.3 - 0.1 gives 0.19999999999999998.
        const llevaba = redondear(item.cantidad - item.devuelto);
        // Counts the earlier rows of the same item. Two rows of item 7 get the keys "7 0" and "7
        // 1", which stay unique, and a count above zero also changes the detail text and gives a
        // newly added row the focus.
        const repetida = vuelven.slice(0, lugar).filter((v) => v.itemId === itemId).length;
        return (
          <li key={`${itemId} ${repetida}`}>
            <Doble detalle={repetida ? 'Por otro motivo' : `Llevaba ${formatearCantidad(llevaba, unidad)}`}>
              {nombre}
            </Doble>
            <CampoCantidad
              w="6rem"
              autoFocus={lugar === 0 || repetida > 0}
              aria-label={`Vuelve de ${nombre}`}
              placeholder="Vuelve"
              unidad={unidad}
              valor={cantidad}
              error={(cantidad ?? 0) > llevaba}
              alCambiar={(nueva) => cambiar(lugar, { cantidad: nueva })}
              onKeyDown={(evento) => {
                const paso = PASOS_ENTRE_CAMPOS[evento.key];
                // The key's usual effect is cancelled only if the focus really moved; otherwise,
                // and with Ctrl held, the field handles it as normal.
                if (paso && !evento.ctrlKey && pasarDeCampo(evento.currentTarget, paso))
                  evento.preventDefault();
              }}
            />
            <NativeSelect
              w="11.5rem"
              aria-label={`Por qué volvió ${nombre}`}
              data={MOTIVOS}
              disabled={!cantidad}
              value={motivo}
              onChange={({ currentTarget }) =>
                cambiar(lugar, { motivo: motivoDevolucion(currentTarget.value)?.id ?? motivo })
              }
            />
            <BotonIcono
              icono={IconPlus}
              titulo="Volvió más, por otro motivo"
              disabled={!cantidad}
              onClick={() =>
                f.cambiar({
                  vuelven: vuelven.toSpliced(lugar + 1, 0, { itemId, cantidad: null, motivo: 'roto' }),
                })
              }
            />
          </li>
        );
      })}
    </ul>
  );
}

/**
 * Each change replaces the array with a new one through with, toSpliced or a spread, so the form
 * never has its current value altered in place.
 */
function Cheques({ f, parada }: PropsParte) {
  const { cheques } = f.datos;
  // Set once, on opening, and never updated. With 2 cheques already noted, places 0 and 1 do not
  // take the focus, while a third, at place 2, does.
  const [anotados] = useState(cheques.length);
  return (
    <>
      {cheques.map((cheque, lugar) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a cheque that is being typed has nothing else to go by.
        <Fieldset key={lugar} legend={`Cheque ${lugar + 1}`} m={0} p="xs" pt={0}>
          <CamposCheque
            conFoco={lugar >= anotados}
            valor={cheque}
            alCambiar={(nuevo) => f.cambiar({ cheques: cheques.with(lugar, nuevo) })}
          />
          <Boton
            mt="xs"
            size="xs"
            variant="subtle"
            icono={IconX}
            onClick={() => f.cambiar({ cheques: cheques.toSpliced(lugar, 1) })}
          >
            Sacar este cheque
          </Boton>
        </Fieldset>
      ))}
      <div>
        <Boton
          icono={IconPlus}
          tecla="F3"
          onClick={() => f.cambiar({ cheques: [...cheques, chequeNuevo(parada.cliente)] })}
        >
          {cheques.length > 0 ? 'Otro cheque' : 'Pagó con cheque'}
        </Boton>
      </div>
    </>
  );
}

/**
 * Quantities are kept by container id; an id with no entry is shown as an empty field, not as
 * zero.
 */
function Envases({ f, parada }: PropsParte) {
  const { envases } = f.datos;
  // The kinds in use come first with a balance of 0, and the stop's own are laid over them, since
  // a Map keeps the last value for a repeated key. A kind in both lists therefore shows the
  // customer's balance: 0 and then 6 ends as 6. Until the query answers, only the stop's own kinds
  // appear.
  const enUso = useConsulta<Envase[]>('/envases').data ?? [];
  // A kind that is no longer used still comes back from whoever holds it.
  const tipos = new Map(
    [...enUso.map((e) => ({ envaseId: e.id, nombre: e.nombre, saldo: 0 })), ...(parada.envases ?? [])].map(
      (e) => [e.envaseId, e],
    ),
  );
  // With no kinds at all the section would be an empty frame, so it is left out.
  if (tipos.size === 0) return null;
  return (
    <Fieldset legend="Envases vacíos que devolvió" m={0} p="xs" pt={0}>
      <Columnas minimo={9}>
        {[...tipos.values()].map(({ envaseId, nombre, saldo }) => (
          <CampoCantidad
            key={envaseId}
            label={nombre}
            description={`Tiene ${formatearNumero(saldo)}`}
            valor={envases[envaseId] ?? null}
            alCambiar={(cantidad) => f.cambiar({ envases: { ...envases, [envaseId]: cantidad } })}
          />
        ))}
      </Columnas>
    </Fieldset>
  );
}
