/*
 * Sets up shops that invoice, at two depths. `comercioQueFactura` hands the vouchers to a
 * `LibroArca` in memory, with no network or real certificate; `comercioConectado` builds on it and
 * points the same database at a test agency over HTTP. Both need a running test, since cleaning up
 * hangs on its end.
 */
import { onTestFinished } from 'vitest';
import type { Base } from '#servidor/db/conexion.ts';
import { ejecutar, sql } from '#servidor/db/sql.ts';
import { cargarCertificado, pedirCertificado } from '#servidor/lib/arca/certificado.ts';
import { procesarPendientes } from '#servidor/lib/arca/cola.ts';
import { guardarConfigArca, registrarFacturacion } from '#servidor/lib/arca/configuracion.ts';
import { guardarComercio } from '#servidor/lib/nucleo/comercio.ts';
import type { Campos } from '#servidor/lib/nucleo/entrada.ts';
import { carpetaDePrueba } from '../carpeta.ts';
import { AUTOR, baseConDueno, producto, unica } from '../catalogo.ts';
import { vender } from '../ventas.ts';
import { type Agencia, abrirAgencia } from './agencia.ts';
import { INSCRIPTO, SECRETO } from './datos.ts';
import { LibroArca } from './libro.ts';

/** It closes with the test. */
export async function agenciaDePrueba(): Promise<Agencia> {
  const agencia = await abrirAgencia(carpetaDePrueba());
  onTestFinished(agencia.cerrar);
  return agencia;
}

/** A responsable inscripto who invoices from point of sale 3, straight into the agency's books. */
export function comercioQueFactura(comercio: Campos = {}) {
  const db = baseConDueno();
  const libro = new LibroArca();
  registrarFacturacion(db, { desarrollo: true, secreto: SECRETO, servicio: libro });
  guardarComercio(db, { nombre: 'Almacén Sur', ...INSCRIPTO, ...comercio }, AUTOR);
  guardarConfigArca(db, {
    ambiente: 'produccion',
    puntoVenta: 3,
    clavePem: 'clave',
    certificadoPem: 'certificado',
  });
  const articulo = (nombre: string, precioCentavos: number, ivaAlicuota: number) =>
    unica(producto(db, nombre, { precioCentavos, ivaAlicuota }));
  // Taking the tax out of either price leaves a round 100,000 centavos: 121,000 / 1.21 and 110,500
  // / 1.105.
  const [yerba, pan] = [articulo('Yerba', 121_000, 21), articulo('Pan', 110_500, 10.5)];
  return {
    db,
    libro,
    yerba,
    pan,
    articulo,
    /** A packet of yerba with its invoice, unless said. */
    facturar: (entrada: Campos = {}) =>
      vender(db, { items: [{ varianteId: yerba, cantidad: 1 }], facturar: true, ...entrada }),
    /** A pass, once every pause is over. */
    pasar: () => pasarSinPausas(db),
  };
}

/** The same through the real client, with a certificate of the tests' agency. */
export async function comercioConectado() {
  const comercio = comercioQueFactura();
  const { db } = comercio;
  const agencia = await agenciaDePrueba();
  // Registers the same database again, now with the agency's addresses in place of the books in
  // memory.
  registrarFacturacion(db, { desarrollo: true, secreto: SECRETO, urls: agencia.urls });
  const { csr } = await pedirCertificado(db, true, AUTOR);
  // One request serves both environments: each call has it signed by that environment's authority,
  // loads the certificate and then switches the shop over.
  const certificarEn = async (ambiente: 'homologacion' | 'produccion') => {
    cargarCertificado(db, await agencia[ambiente].certificar(csr), AUTOR);
    guardarConfigArca(db, { ambiente });
  };
  await certificarEn('produccion');
  // `libro` must follow the spread, to replace the books in memory with the agency's production
  // ones.
  return { ...comercio, agencia, libro: agencia.produccion.libro, certificarEn };
}

function pasarSinPausas(db: Base) {
  // The comparison is between texts: a time such as 2031-05-01 sorts below '3' and is cleared,
  // while a value starting with 3 or more keeps its pause.
  ejecutar(
    db,
    sql`UPDATE comprobantes SET proximo_intento = NULL WHERE estado = 'pendiente' AND proximo_intento < '3'`,
  );
  return procesarPendientes(db);
}
