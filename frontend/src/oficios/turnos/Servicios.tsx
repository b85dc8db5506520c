/*
 * Dialogs that settle what a sale or an appointment needs to know about a service. They share one
 * contract: the answer goes out through alResponder, and alCerrar leaves without one. Two of them
 * are asked while an appointment is being charged and touch nothing themselves, so the caller acts
 * on the answer. The third saves a new service on the server before it answers.
 */
import { Text, TextInput } from '@mantine/core';
import type { ServicioOfrecido } from '#servidor/lib/oficios/servicios.ts';
import type { Turno } from '#servidor/lib/oficios/turnos.ts';
import { formatearDinero } from '#shared/formato.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoDinero } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Lista } from '@/nucleo/componentes/Lista.tsx';
import type { Respuesta } from '@/ventas/vender/mostrador/cola.ts';

export function NuevoServicio({
  nombre,
  alResponder,
  alCerrar,
}: Respuesta<ServicioOfrecido> & { nombre: string }) {
  // The price starts as null, not 0, so an empty field isn't taken for a free service.
  const f = useFormulario<{ nombre: string; precioCentavos: number | null }>({
    nombre,
    precioCentavos: null,
  });
  const crear = useAccion((api) => api.post<ServicioOfrecido>('/turnos/servicios', f.datos), {
    aviso: (nuevo) => `Se cargó ${nuevo.nombre}`,
    enFormulario: true,
    // Answers with the service as the server returned it, not with what was typed, and closes
    // after that.
    alTerminar(nuevo) {
      alResponder(nuevo);
      alCerrar();
    },
  });
  return (
    <Dialogo titulo="Nuevo servicio" alCerrar={alCerrar} enviar={{ texto: 'Guardar', ...crear }}>
      <TextInput label="Nombre" required maxLength={80} {...f.texto('nombre')} />
      <CampoDinero label="Precio" required data-autofocus {...f.campo('precioCentavos')} />
    </Dialogo>
  );
}

/** Whoever pays for a service may have had it booked. */
export function EsElTurno({ turno, alResponder, alCerrar }: Respuesta<boolean> & { turno: Turno }) {
  // Both buttons answer, true or false, and closing gives neither. The caller has to tell false
  // from no answer at all.
  const { mascota, cliente, servicio, hora } = turno;
  return (
    <Dialogo
      titulo={`¿Es el turno de ${mascota ?? cliente}?`}
      ancho={34}
      alCerrar={alCerrar}
      enviar={{ texto: 'Es ese turno', hacer: () => alResponder(true) }}
      pie={
        <Boton tecla="F2" onClick={() => alResponder(false)}>
          Es otra cosa
        </Boton>
      }
    >
      <Text size="sm">
        Tiene {servicio} hoy a las {hora}. Si es eso, en la agenda queda cobrado.
      </Text>
    </Dialogo>
  );
}

interface Props extends Respuesta<ServicioOfrecido> {
  turno: Turno;
  /**
   * The caller has already left out those without a varianteId, which can't become a line of the
   * sale.
   */
  servicios: readonly ServicioOfrecido[];
}

/**
 * The row that is opened is itself the answer. It decides which product is sold, not the price: an
 * appointment agreed at 900000 centavos stays at that, even as a service listed at 1000000.
 */
export function CobrarComo({ turno, servicios, alResponder, alCerrar }: Props) {
  return (
    <Dialogo
      titulo="¿Como qué servicio se cobra?"
      subtitulo={`«${turno.servicio}» no está en la lista. Va por los ${formatearDinero(turno.precioCentavos)} del turno.`}
      alCerrar={alCerrar}
    >
      <Lista
        nombre="Servicios"
        conFoco
        altoMaximo={19}
        filas={servicios}
        clave={(s) => s.productoId}
        alAbrir={alResponder}
        columnas={[{ titulo: 'Servicio', celda: (s) => s.nombre }]}
        vacio={<Vacio titulo="No hay servicios" texto="Abrí el turno en Peluquería y cargale uno." />}
      />
    </Dialogo>
  );
}
