/*
 * Edits the codes of a product, one row per code with its type, through the generic rows of
 * Renglones. The text field is a component of its own that also asks the server who has the code,
 * and shows an error if it is a different product.
 */
import { NativeSelect, TextInput } from '@mantine/core';
import { IconBarcode } from '@tabler/icons-react';
import type { Codigo } from '#servidor/lib/catalogo/codigos.ts';
import type { CodigoLeido } from '#servidor/lib/catalogo/productos/leerCodigo.ts';
import { esTipoCodigo, TIPOS_CODIGO } from '#shared/productos.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import type { Formulario } from '@/nucleo/componentes/formulario.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { NOMBRES_DE_CODIGO } from '../codigos.ts';
import type { Borrador } from './borrador.ts';
import { Renglones } from './Renglones.tsx';

/**
 * Serves both as the blank row shown for an empty list and as the row that the button adds.
 */
const SIN_CODIGO: Codigo = { codigo: '', tipo: 'barras' };

export function Codigos({ f, productoId }: { f: Formulario<Borrador>; productoId?: number }) {
  const { tiene } = useSesion();
  const { codigos } = f.datos;
  const tipos = TIPOS_CODIGO.filter((tipo) => tipo !== 'balanza' || tiene('balanza'));
  // An empty list shows a blank row that is not in the draft: typing 7 in it stores one row with
  // codigo 7 and tipo barras. The button waits until then, since Renglones would otherwise store
  // the blank row and the new one together.
  return (
    <Renglones
      valor={codigos.length > 0 ? codigos : [SIN_CODIGO]}
      alCambiar={f.campo('codigos').alCambiar}
      agregar={codigos.length > 0 && { texto: 'Otro código', nuevo: SIN_CODIGO }}
    >
      {({ codigo, tipo }, cambiar) => (
        <>
          <CampoCodigo
            nombre="Código"
            productoId={productoId}
            valor={codigo}
            alCambiar={(escrito) => cambiar({ codigo: escrito })}
          />
          <NativeSelect
            aria-label="Tipo de código"
            data={tipos.map((value) => ({ value, label: NOMBRES_DE_CODIGO[value] }))}
            value={tipo}
            onChange={({ currentTarget: { value } }) => esTipoCodigo(value) && cambiar({ tipo: value })}
          />
        </>
      )}
    </Renglones>
  );
}

interface PropsCampo {
  nombre: string;
  /**
   * Undefined for a new product, so that whichever product has the code counts as another.
   */
  productoId?: number;
  valor: string;
  alCambiar(valor: string): void;
}

/** Says at once that another product has the code, before the rest of the form is typed in vain. */
export function CampoCodigo({ nombre, productoId, valor, alCambiar }: PropsCampo) {
  // Trimmed for the query only; the draft keeps what was typed. Blank text gives a null path, so
  // there is nothing to ask.
  const c = valor.trim();
  const otro = useConsulta<CodigoLeido>(c ? '/productos/leer-codigo' : null, { c }).data?.producto;
  // A product finds itself by its own code: when product 12 is edited and the answer is 12, no
  // error shows.
  return (
    <TextInput
      flex={1}
      aria-label={nombre}
      placeholder="Pasalo por el lector o escribilo"
      leftSection={<IconBarcode size="1.125rem" aria-hidden />}
      maxLength={40}
      error={otro && otro.id !== productoId && `Ya lo tiene «${otro.nombre}».`}
      value={valor}
      onChange={(evento) => alCambiar(evento.currentTarget.value)}
    />
  );
}
