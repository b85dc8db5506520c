/*
 * Turns a stored unit, or nothing, into the flat values of a vehicle form and draws the inputs
 * that edit them. The values stay with the caller: an input reports its change through `cambiar`,
 * and the new `datos` come back as props. `Vehiculo` is derived from what `vehiculoDe` returns, so
 * a field added there reaches the type at once but has no input until one is drawn for it.
 */
import { NativeSelect, TextInput } from '@mantine/core';
import type { ReactNode } from 'react';
import type { Unidad } from '#servidor/lib/rodados/unidades/ficha.ts';
import { formatearDominio, TIPOS_UNIDAD } from '#shared/rodados.ts';
import { CampoNumero } from '@/nucleo/componentes/Campos.tsx';
import { atarCampos } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';

/** What tells one vehicle from another: asked of a unit and of a trade-in alike. */

export type Vehiculo = ReturnType<typeof vehiculoDe>;

/**
 * Without a unit this gives a blank form: texts become empty strings, while `anio` and `km` become
 * null. `??` replaces just null and undefined, so a stored `km` of 0 stays 0.
 */
export const vehiculoDe = (u?: Unidad) => ({
  tipo: u?.tipo ?? 'auto',
  marca: u?.marca ?? '',
  modelo: u?.modelo ?? '',
  version: u?.version ?? '',
  anio: u?.anio ?? null,
  dominio: formatearDominio(u?.dominio),
  km: u?.km ?? null,
  color: u?.color ?? '',
  chasis: u?.chasis ?? '',
  motor: u?.motor ?? '',
});

interface Props {
  datos: Vehiculo;
  cambiar(cambios: Partial<Vehiculo>): void;
  /** It has been on the road. */
  conDominio?: boolean;
  /** Further fields. */
  children?: ReactNode;
}

export const OPCIONES_DE_TIPO = TIPOS_UNIDAD.map(({ id, nombre }) => ({ value: id, label: nombre }));

export function CamposVehiculo({ datos, cambiar, conDominio, children }: Props) {
  // `cambio` is a function from the present values to the changes. It is applied to the `datos` of
  // this render, so the caller receives a plain partial object to merge into its own state.
  const f = atarCampos(datos, (cambio) => cambiar(cambio(datos)));
  return (
    <Columnas minimo={9.5}>
      <TextInput label="Marca" required maxLength={40} {...f.texto('marca')} />
      <TextInput label="Modelo" required maxLength={60} {...f.texto('modelo')} />
      <TextInput label="Versión" maxLength={60} {...f.texto('version')} />
      <CampoNumero label="Año" maxLength={4} {...f.campo('anio')} />
      <TextInput
        label="Dominio"
        required={conDominio}
        placeholder="AB 123 CD"
        maxLength={12}
        {...f.texto('dominio')}
      />
      <CampoNumero label="Kilómetros" sufijo="km" {...f.campo('km')} />
      <NativeSelect label="Tipo" data={OPCIONES_DE_TIPO} {...f.texto('tipo')} />
      <TextInput label="Color" maxLength={30} {...f.texto('color')} />
      <TextInput label="N.º de chasis" maxLength={30} {...f.texto('chasis')} />
      <TextInput label="N.º de motor" maxLength={30} {...f.texto('motor')} />
      {children}
    </Columnas>
  );
}
