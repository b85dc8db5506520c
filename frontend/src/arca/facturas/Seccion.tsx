/*
 * Guides an owner through connecting with ARCA in numbered cards, and sets which sales carry an
 * invoice. The ARCA cards draw from a single EstadoArca, and each works out from it whether its
 * own step is done. Fields are saved in small groups, each with its own form, so one step can be
 * stored while others are unfinished. The certificate runs through three cards: a request is
 * generated and downloaded, taken to ARCA's site, and the certificate obtained there is loaded
 * back.
 */
import { Alert, Badge, FileButton, Group, List, Text, Textarea, TextInput } from '@mantine/core';
import { IconDownload, IconKey, IconPlugConnected, IconUpload } from '@tabler/icons-react';
import { type ReactNode, useRef, useState } from 'react';
import type { EstadoArca } from '#servidor/lib/arca/configuracion.ts';
import type { CondicionIva } from '#servidor/lib/nucleo/comercio.ts';
import { dentroDe, formatearDia } from '#shared/formato.ts';
import { CamposFiscales } from '@/arca/CamposFiscales.tsx';
import { guardarComercio } from '@/arca/guardarComercio.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { type Api, descargar } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useConfigVentas } from '@/nucleo/comercio.ts';
import { Ajustes } from '@/nucleo/componentes/Ajustes.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoFecha, CampoNumero } from '@/nucleo/componentes/Campos.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { Cargado, Rechazo } from '@/nucleo/componentes/Estados.tsx';
import { Columnas, Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { cuando, enumerar } from '@/nucleo/formato.ts';
import { comoDataUrl } from '@/nucleo/impresion/fotos.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { esDePrueba } from '@/ventas/comprobantes/textos.ts';

/** From nothing to the first invoice, in steps that an owner follows alone. */
export default function Facturacion() {
  const { puede } = useSesion();
  // The simulator works without a certificate, so steps 4 to 6 are left out for it and Prueba
  // changes its number to match. Modo is a sales setting and needs access to sales.
  return (
    <Cargado consulta={useConsulta<EstadoArca>('/arca/estado')}>
      {(estado) => (
        <>
          <ComoEsta {...estado} />
          <DatosFiscales {...estado} />
          <PuntoDeVenta {...estado} />
          <PruebaOReal {...estado} />
          {estado.ambiente !== 'simulador' && (
            <>
              <Pedido {...estado} />
              <EnElSitio {...estado} />
              <Certificado {...estado} />
            </>
          )}
          <Prueba {...estado} />
          {puede('ventas') && <Modo />}
        </>
      )}
    </Cargado>
  );
}

/**
 * Shared by the forms of steps 1 to 3, each of which passes only its own group of fields. The
 * comma in <Datos,> keeps it from being read as a JSX tag.
 */
const guardarDatos = <Datos,>(api: Api, datos: Datos) => api.put('/arca/datos', datos);

/**
 * hecho is taken out of the props because it only picks the badge, and the rest goes to Tarjeta as
 * it is. The badge informs and locks nothing: a later step can be filled in while an earlier one
 * still says Falta.
 */
function Paso({
  hecho,
  ...tarjeta
}: {
  titulo: string;
  ayuda?: string;
  hecho: boolean;
  children: ReactNode;
}) {
  return (
    <Tarjeta
      acciones={<Badge color={hecho ? 'green' : 'orange'}>{hecho ? 'Listo' : 'Falta'}</Badge>}
      {...tarjeta}
    />
  );
}

/**
 * The simulator has nothing to expire, and a certificate not loaded yet is missing, not expired.
 * The comparison is strict, so one whose vence equals dentroDe(0) still counts as current.
 */
const estaVencido = ({ ambiente, certificado }: EstadoArca) =>
  ambiente !== 'simulador' && certificado !== null && certificado.vence < dentroDe(0);

/**
 * Shows one notice, chosen from the most urgent down: an expired certificate, an unfinished setup,
 * test invoices, real ones. Expiry has to come first, or a general text would hide the one that
 * tells how to renew.
 */
function ComoEsta(estado: EstadoArca) {
  const [color, titulo, texto] = estaVencido(estado)
    ? [
        'orange',
        'Tu certificado de ARCA venció',
        'Renovalo con los pasos 4 a 6. Mientras tanto vendés igual, y las facturas que pidas esperan.',
      ]
    : !estado.lista
      ? [
          'indigo',
          'Conectá Torvelo con ARCA',
          'Se hace una sola vez, con tu clave fiscal. Mientras tanto vendés igual, y las facturas que pidas esperan.',
        ]
      : esDePrueba(estado)
        ? [
            'orange',
            'Estás facturando de prueba',
            'Esas facturas no tienen valor fiscal. Para hacer las que valen, elegí «Real» en el paso 3.',
          ]
        : [
            'green',
            'Tus facturas son reales',
            'Si ARCA no contesta o no hay internet, vendés igual y salen solas después.',
          ];
  return (
    <Alert color={color} role="note" title={titulo} flex="none">
      {texto}
    </Alert>
  );
}

/**
 * Two forms, because the data is stored in two places: CUIT, condition and address go through
 * guardarComercio, the rest through guardarDatos. Saving one leaves what is typed in the other
 * unsaved.
 */
function DatosFiscales({ cuit, condicionIva, domicilio, razonSocial, iibb, inicioActividades }: EstadoArca) {
  const { comercio } = useSesion();
  // Until /comercio answers the list is empty, and the form is already drawn, with no conditions
  // to choose from yet.
  const condiciones = useConsulta<{ condicionesIva: CondicionIva[] }>('/comercio').data?.condicionesIva ?? [];
  // The law wants all of them at the head of an invoice.
  const faltan = [
    !cuit && 'el CUIT',
    !condicionIva && 'tu condición frente al IVA',
    !domicilio && 'la dirección',
    !iibb && 'el número de Ingresos Brutos (si no tenés, escribí «Exento»)',
    !inicioActividades && 'el inicio de actividades',
  ].filter((falta) => falta !== false);
  // Null and empty text both count as missing. Each gap leaves its words in faltan and each filled
  // field leaves false, which the filter drops. With only the CUIT and the address missing, the
  // sentence names those two and the badge says Falta; with no gaps, the sentence goes and the
  // badge says Listo.
  return (
    <Paso
      titulo="1. Tus datos fiscales"
      ayuda="Copialos de tu constancia de inscripción: salen en cada factura."
      hecho={faltan.length === 0}
    >
      {faltan.length > 0 && (
        <Text size="sm">Para que tus facturas salgan completas falta {enumerar(faltan)}.</Text>
      )}
      <Ajustes
        guardado={{ cuit, condicionIva, domicilio }}
        guardar={(api, datos) => guardarComercio(api, datos)}
      >
        {(f) => (
          <>
            <CamposFiscales
              condiciones={condiciones}
              cuit={f.texto('cuit')}
              condicion={f.texto('condicionIva')}
            />
            <TextInput label="Dirección del local" maxLength={120} {...f.texto('domicilio')} />
          </>
        )}
      </Ajustes>
      <Ajustes guardado={{ razonSocial, iibb, inicioActividades }} guardar={guardarDatos}>
        {(f) => (
          <>
            <TextInput
              label="Razón social, o tu nombre y apellido"
              placeholder={comercio.nombre}
              maxLength={80}
              {...f.texto('razonSocial')}
            />
            <Columnas minimo={14}>
              <TextInput label="N.º de Ingresos Brutos" maxLength={30} {...f.texto('iibb')} />
              <CampoFecha label="Inicio de actividades" {...f.campo('inicioActividades')} />
            </Columnas>
          </>
        )}
      </Ajustes>
    </Paso>
  );
}

/**
 * Done as soon as a number is stored. That it was created for web services, as the help asks,
 * isn't checked here.
 */
function PuntoDeVenta({ puntoVenta }: EstadoArca) {
  return (
    <Paso
      titulo="2. El punto de venta"
      ayuda="Crealo en el sitio de ARCA, en «Administración de puntos de venta y domicilios», para «Factura electrónica - Web services». El de «Comprobantes en línea» no sirve."
      hecho={puntoVenta !== null}
    >
      <Ajustes guardado={{ puntoVenta }} guardar={guardarDatos}>
        {(f) => <CampoNumero label="Número del punto de venta" maw="14rem" {...f.campo('puntoVenta')} />}
      </Ajustes>
    </Paso>
  );
}

/**
 * An environment is set at all times, so this step has no pending state. The simulator is offered
 * only where simuladorDisponible says so, and as const keeps its valor a literal like those of the
 * other two options.
 */
function PruebaOReal({ ambiente, simuladorDisponible }: EstadoArca) {
  return (
    <Paso
      titulo="3. De prueba o real"
      ayuda="Cada uno necesita su propio certificado: el de prueba no sirve para facturar de verdad, ni al revés."
      hecho
    >
      <Ajustes guardado={{ ambiente }} guardar={guardarDatos}>
        {(f) => (
          <Eleccion
            titulo="Cómo facturás"
            ayuda="Al pasar a real, las facturas de prueba que todavía no se mandaron salen como reales."
            opciones={[
              { valor: 'homologacion', titulo: 'De prueba', detalle: 'Sin valor fiscal' },
              { valor: 'produccion', titulo: 'Real', detalle: 'Valen ante ARCA' },
              ...(simuladorDisponible
                ? [{ valor: 'simulador', titulo: 'Simulador', detalle: 'Sin ARCA ni certificado' } as const]
                : []),
            ]}
            {...f.campo('ambiente')}
          />
        )}
      </Ajustes>
    </Paso>
  );
}

/**
 * Generates the request and downloads it. Generating takes the right to edit the configuration;
 * downloading only needs a request to exist. The filled button moves along with the progress:
 * first Generar, then Bajar, and neither once a certificate is loaded.
 */
function Pedido({ tienePedido, certificado }: EstadoArca) {
  const edita = useSesion().puede('configuracion', 'editar');
  const bajar = useAccion(() => descargar('/arca/pedido'));
  // A new request makes the former one useless, together with its certificate, so the question
  // grows with what would be lost: none when there is no request yet, a warning about the request
  // when there is, and a stronger one when a certificate is loaded. reemplazar tells the server
  // that a loaded certificate is being given up.
  const generar = useAccion((api) => api.post('/arca/pedido', { reemplazar: certificado !== null }), {
    aviso: 'El pedido está listo para bajar',
    pregunta: tienePedido
      ? {
          titulo: certificado ? '¿Reemplazar el certificado?' : '¿Generar otro pedido?',
          texto: certificado
            ? 'El que tenés deja de servir, y las facturas esperan hasta que cargues el nuevo. Hacelo sólo si se vence o si cambiaste de PC.'
            : 'El pedido anterior, y el certificado que ARCA te haya dado por él, dejan de servir.',
          boton: 'Generar otro pedido',
          peligro: true,
        }
      : undefined,
  });
  return (
    <Paso
      titulo="4. El pedido de certificado"
      ayuda="Es un archivo con el que ARCA te da un certificado para esta PC."
      hecho={tienePedido}
    >
      <Group gap="xs">
        {edita && (
          <Boton
            variant={tienePedido ? 'default' : 'filled'}
            icono={IconKey}
            loading={generar.ocupada}
            onClick={generar.hacer}
          >
            {tienePedido ? 'Generar otro pedido' : 'Generar el pedido'}
          </Boton>
        )}
        {tienePedido && (
          <Boton
            variant={certificado ? 'default' : 'filled'}
            icono={IconDownload}
            loading={bajar.ocupada}
            onClick={bajar.hacer}
          >
            Bajar el pedido
          </Boton>
        )}
      </Group>
    </Paso>
  );
}

/**
 * The steps on ARCA's site, which differ between real and test invoicing because each uses another
 * ARCA service. EnElSitio uses each text as its React key, so no two within a list may be equal.
 */
const EN_EL_SITIO = {
  real: [
    'Entrá a arca.gob.ar con tu CUIT y tu clave fiscal.',
    'Abrí «Administración de Certificados Digitales». Si no aparece, agregalo desde el «Administrador de Relaciones de Clave Fiscal».',
    'Tocá «Agregar alias», poné un nombre (por ejemplo torvelo) y elegí el archivo del pedido.',
    'Entrá a ese alias y descargá su certificado: termina en .crt.',
    'En el «Administrador de Relaciones de Clave Fiscal» tocá «Nueva relación», elegí ARCA → WebServices → Facturación Electrónica y, como representante, ese alias.',
  ],
  prueba: [
    'Entrá a arca.gob.ar con tu CUIT y tu clave fiscal.',
    'Abrí «WSASS - Autogestión Certificados Homologación». Si no aparece, agregalo desde el «Administrador de Relaciones de Clave Fiscal».',
    'En «Nuevo certificado» poné un nombre (por ejemplo torvelo) y pegá el texto del pedido, que se abre con el Bloc de notas.',
    'Copiá el certificado que te muestra: lo vas a pegar en el paso que sigue.',
    'En «Crear autorización a servicio» elegí ese nombre y el servicio «wsfe».',
  ],
};

/**
 * What is done on ARCA's site can't be seen from here, so the step counts as done once a
 * certificate is loaded. An expired one still counts here, unlike in step 6.
 */
function EnElSitio(estado: EstadoArca) {
  return (
    <Paso titulo="5. En el sitio de ARCA" hecho={estado.certificado !== null}>
      <List type="ordered" size="sm" spacing="0.25rem" pr="md">
        {EN_EL_SITIO[esDePrueba(estado) ? 'prueba' : 'real'].map((paso) => (
          <List.Item key={paso}>{paso}</List.Item>
        ))}
      </List>
    </Paso>
  );
}

/**
 * Takes the certificate as pasted text or as a file, both through the same action. The fields
 * appear only for whoever may edit the configuration, and once there is a request, since ARCA
 * issues the certificate from it. An expired certificate is still shown with its date, but puts
 * the step back to Falta.
 */
function Certificado(estado: EstadoArca) {
  const { certificado, tienePedido } = estado;
  const edita = useSesion().puede('configuracion', 'editar');
  const [pegado, setPegado] = useState('');
  // FileButton leaves here the function that clears its file input.
  const olvidarArchivo = useRef<() => void>(null);
  // Pasted text goes as it is, while a file is first read by leerArchivo. The question is asked
  // only when a certificate is already loaded, as the new one takes its place.
  const cargar = useAccion(
    async (api, cual: File | string) =>
      api.post('/arca/certificado', { contenido: typeof cual === 'string' ? cual : await leerArchivo(cual) }),
    {
      aviso: 'Certificado cargado',
      enFormulario: true,
      pregunta: certificado
        ? {
            titulo: '¿Reemplazar el certificado?',
            texto: 'El nuevo queda en lugar del que tenés cargado.',
            boton: 'Reemplazar',
          }
        : undefined,
      // Emptying the box also hides the button that loads what was pasted.
      alTerminar: () => setPegado(''),
    },
  );
  // The line about the certificate turns orange as soon as vence falls below dentroDe(30), so the
  // colour warns before the expiry and stays after it. Only the wording changes then, from «vale
  // hasta el» to «venció el».
  const vencido = estaVencido(estado);
  return (
    <Paso titulo="6. Cargá el certificado" hecho={certificado !== null && !vencido}>
      {certificado && (
        <Text size="sm" c={certificado.vence < dentroDe(30) ? 'orange' : undefined}>
          El certificado {certificado.nombre} {vencido ? 'venció el' : 'vale hasta el'}{' '}
          <b>{formatearDia(certificado.vence)}</b>. Para renovarlo, repetí los pasos 4 a 6.
        </Text>
      )}
      {!tienePedido && <Text size="sm">Primero generá el pedido, en el paso 4.</Text>}
      {edita && tienePedido && (
        <>
          <Textarea
            label="Pegá su texto, o elegí su archivo"
            rows={2}
            value={pegado}
            onChange={(evento) => setPegado(evento.currentTarget.value)}
          />
          <Rechazo error={cargar.error} />
          <Group gap="xs">
            {pegado.trim() !== '' && (
              <Boton variant="filled" loading={cargar.ocupada} onClick={() => cargar.hacer(pegado)}>
                Cargar lo pegado
              </Boton>
            )}
            <FileButton
              accept=".crt,.cer,.pem,.txt"
              resetRef={olvidarArchivo}
              onChange={(archivo) => {
                // The choice may come back as null, when no file was picked, and then nothing is
                // sent.
                if (archivo) cargar.hacer(archivo);
                // Browsers report no change when the same file is picked again, so the input is
                // cleared after each choice. Without this, a file that failed couldn't be tried a
                // second time.
                olvidarArchivo.current?.();
              }}
            >
              {({ onClick }) => (
                <Boton icono={IconUpload} loading={cargar.ocupada} onClick={onClick}>
                  Elegir el archivo
                </Boton>
              )}
            </FileButton>
          </Group>
        </>
      )}
    </Paso>
  );
}

/** A certificate may also come as bytes, which travel in base64. Whatever is much longer than one is none. */
async function leerArchivo(archivo: File): Promise<string> {
  // Cut before reading, so a huge file picked by mistake isn't brought into memory whole. A file
  // of up to 30000 bytes passes entire.
  const principio = archivo.slice(0, 30_000);
  const texto = await principio.text();
  // Bytes that aren't valid UTF-8 decode to U+FFFD, which gives away a binary certificate. It is
  // then read again as a data URL, of which only the part after the comma is kept: from
  // data:...;base64,MIIC that is MIIC. Base64 has no commas, so the split can't cut it short.
  return texto.includes('\ufffd') ? ((await comoDataUrl(principio)).split(',')[1] ?? '') : texto;
}

/**
 * Numbered 4 in the simulator, where the certificate steps aren't shown, and 7 otherwise. A good
 * last test isn't enough to be done: lista must hold too, so the badge goes back to Falta if the
 * setup stops being complete. Before the first test ultimaPrueba is empty, and the comparison with
 * true gives false.
 */
function Prueba({ ultimaPrueba, lista, ambiente }: EstadoArca) {
  // Gives no notice of its own; the result is read from ultimaPrueba, which comes with the rest of
  // the state.
  const probar = useAccion((api) => api.post('/arca/probar'));
  return (
    <Paso
      titulo={`${ambiente === 'simulador' ? 4 : 7}. Probá la conexión`}
      ayuda="No hace ninguna factura."
      hecho={lista && ultimaPrueba?.bien === true}
    >
      <Boton w="fit-content" icono={IconPlugConnected} loading={probar.ocupada} onClick={probar.hacer}>
        Probar la conexión
      </Boton>
      {ultimaPrueba && (
        <Alert
          color={ultimaPrueba.bien ? 'green' : 'red'}
          p="xs"
          role="status"
          title={`Última prueba: ${cuando(ultimaPrueba.fecha)}`}
        >
          {ultimaPrueba.mensaje}
        </Alert>
      )}
    </Paso>
  );
}

/**
 * Chooses which sales carry an invoice. It reads the sales settings and not EstadoArca, and saves
 * to a route of its own, where the value travels as modo though the settings call it facturacion.
 */
function Modo() {
  return (
    <Cargado consulta={useConfigVentas()}>
      {({ facturacion: modo }) => (
        <Ajustes guardado={{ modo }} guardar={(api, datos) => api.put('/ventas/facturacion', datos)}>
          {(f) => (
            <Tarjeta
              titulo="Al vender"
              ayuda="Una venta que salió sin factura se puede facturar después, desde su detalle."
            >
              <Eleccion
                titulo="Qué ventas llevan factura"
                opciones={[
                  { valor: 'siempre', titulo: 'Facturar todas las ventas' },
                  { valor: 'preguntar', titulo: 'Elegir en cada venta', detalle: 'Con F5' },
                  { valor: 'nunca', titulo: 'No facturar' },
                ]}
                {...f.campo('modo')}
              />
            </Tarjeta>
          )}
        </Ajustes>
      )}
    </Cargado>
  );
}
