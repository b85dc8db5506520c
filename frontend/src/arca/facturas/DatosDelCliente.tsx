/*
 * Asks in a dialog whom an invoice goes to and hands the finished receptor to the caller's action.
 * The typed texts live in a form seeded by comoSeEscribe; each render turns them back into a
 * Receptor, and from it come the letter on the button and the problem, if there is one. None of
 * that is stored, so it can't drift from the fields. The caller brings the sending itself, with
 * its busy flag and its error.
 */
import { NativeSelect, TextInput } from '@mantine/core';
import { useState } from 'react';
import {
  CONDICIONES_RECEPTOR,
  condicionSinDecir,
  DOC,
  letraPara,
  problemaReceptor,
  RECEPTOR_CONSUMIDOR_FINAL,
  type Receptor,
} from '#shared/arca.ts';
import { soloDigitos } from '#shared/formato.ts';
import { NOMBRE_DE_CLIENTE_MAXIMO } from '#shared/limites.ts';
import { ErrorApi } from '@/nucleo/api/cliente.ts';
import { useConfigVentas } from '@/nucleo/comercio.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { comoOpciones, useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';

interface Props {
  receptor: Receptor;
  /**
   * Only feeds problemaReceptor, which judges the receptor together with the amount.
   */
  totalCentavos: number;
  /** What its button does, before "factura B". */
  verbo: string;
  enviar: { hacer(receptor: Receptor): unknown; ocupada?: boolean; error?: ErrorApi | null };
  alCerrar(): void;
}

/**
 * Whom an invoice is for. The document's digits tell a CUIT from a DNI, and a CUIT asks for its condition; the letter
 * follows what is typed.
 */
export function DatosDelCliente({ receptor, totalCentavos, verbo, enviar, alCerrar }: Props) {
  // Whoever may not sell can't read it, and isn't promised a letter.
  const config = useConfigVentas().data;
  const emisor = config?.comercio?.condicionIva;
  const f = useFormulario(() => comoSeEscribe(receptor));
  const { documento, nombre, condicion, domicilio } = f.datos;
  const digitos = soloDigitos(documento);
  // A receptor that came with a CUIL keeps that type while its number is long: both kinds have
  // eleven digits, so the digits can't tell them apart.
  const largo = receptor.docTipo === DOC.cuil ? DOC.cuil : DOC.cuit;
  // 12.345.678 has 8 digits and makes a DNI; from 9 on it is a CUIT or CUIL. Only blank text means
  // no document, so letters without digits still count as a DNI, with number '0'.
  const docTipo = documento.trim() === '' ? DOC.ninguno : digitos.length > 8 ? largo : DOC.dni;
  // Number('') is 0, so a condition nobody chose falls back to what condicionSinDecir gives for
  // the document type. Blank texts become null.
  const escrito: Receptor = {
    docTipo,
    docNro: digitos || '0',
    nombre: nombre.trim() || null,
    condicionIva: Number(condicion) || condicionSinDecir(docTipo),
    domicilio: domicilio.trim() || null,
  };
  const letra = letraPara(emisor, escrito.condicionIva);
  const problema = problemaReceptor(escrito, totalCentavos, emisor);
  // Nobody is told off for what they are still typing.
  const [avisa, setAvisa] = useState(problema !== undefined);
  return (
    <Dialogo
      titulo="¿A quién va la factura?"
      ancho={38}
      alCerrar={alCerrar}
      enviar={{
        texto: config && escrito.condicionIva ? `${verbo} factura ${letra}` : `${verbo} factura`,
        // With a problem the click sends nothing and turns the notice on. From then on the notice
        // follows the typing, because problema is worked out again on each render.
        hacer: () => (problema ? setAvisa(true) : enviar.hacer(escrito)),
        ocupada: enviar.ocupada,
        error: avisa && problema ? new ErrorApi(problema) : enviar.error,
      }}
      pie={
        <Boton
          variant="subtle"
          mr="auto"
          tecla="F2"
          onClick={() => f.cambiar(comoSeEscribe(RECEPTOR_CONSUMIDOR_FINAL))}
        >
          Sin datos
        </Boton>
      }
    >
      <Columnas minimo={13}>
        <TextInput
          label="CUIT o DNI"
          inputMode="numeric"
          placeholder="Vacío: consumidor final"
          maxLength={16}
          onFocus={(evento) => evento.currentTarget.select()}
          {...f.texto('documento')}
        />
        <NativeSelect
          label="Condición frente al IVA"
          required
          data={comoOpciones(CONDICIONES_RECEPTOR, escrito.condicionIva ? undefined : 'Elegí cuál')}
          {...f.texto('condicion')}
          value={escrito.condicionIva || ''}
        />
      </Columnas>
      <TextInput
        label="Nombre o razón social"
        required={letra === 'A'}
        maxLength={NOMBRE_DE_CLIENTE_MAXIMO}
        {...f.texto('nombre')}
      />
      <TextInput label="Domicilio" maxLength={120} {...f.texto('domicilio')} />
    </Dialogo>
  );
}

/**
 * Undoes what the component does to build its receptor. A condition equal to the default of its
 * document type is left blank, so that it goes on following the document when that is retyped.
 */
const comoSeEscribe = ({ docTipo, docNro, nombre, condicionIva, domicilio }: Receptor) => ({
  documento: docTipo === DOC.ninguno ? '' : docNro,
  // Of a final consumer nobody said it, unless their CUIT is there too.
  condicion: condicionIva === condicionSinDecir(docTipo) ? '' : String(condicionIva),
  nombre: nombre ?? '',
  domicilio: domicilio ?? '',
});
