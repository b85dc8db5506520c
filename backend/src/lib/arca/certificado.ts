/*
 * Makes the certificate request for ARCA, hands it out again as a file, and takes in the
 * certificate that comes back. All the steps meet in the stored ARCA configuration: the request
 * leaves its private key there, and a certificate is accepted only if it matches that key. So the
 * request has to come first, and making a new one drops the certificate in use.
 */
import { cuitValido, soloDigitos, texto } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { type Comercio, leerComercio } from '../nucleo/comercio.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { vigilarBase } from '../nucleo/restaurando.ts';
import { generarPedido, leerCertificado, noEsCertificado } from './claves.ts';
import { cambiarConfigArca, leerConfigArca } from './configuracion.ts';

/** The owner's steps to a certificate: make the request, take it to the agency, bring back what it gives. */

export async function pedirCertificado(
  db: Base,
  reemplazar: boolean,
  usuarioId: number,
): Promise<{ alias: string; csr: string }> {
  // Checked before the key is made, so that a refusal comes at once, and again after the wait.
  const { cuit, nombre } = controlarPedido(db, reemplazar);
  // For the CUIT 30712345671 in 2027 the alias is tvl56712027.
  const alias = `tvl${soloDigitos(cuit).slice(-4)}${new Date().getFullYear()}`;
  // Taken before the wait for the key: if it says no afterwards, nothing is written to this
  // database.
  const sigue = vigilarBase(db);
  const pedido = await generarPedido(cuit, leerConfigArca(db).razonSocial ?? nombre, alias);
  if (!sigue()) throw new ErrorUsuario('No se pudo generar el pedido.', 'Probá de nuevo en un momento.', 503);
  // Somebody may have loaded a certificate meanwhile.
  controlarPedido(db, reemplazar);
  // The new key and request replace the old ones in the same change that clears the certificate,
  // which belongs to the former key and couldn't sign with this one.
  cambiarConfigArca(
    db,
    { ...pedido, alias, certificadoPem: null, certificadoVence: null, certificadoNombre: null },
    usuarioId,
    'crear',
    'Generó el pedido de certificado para ARCA',
  );
  return { alias, csr: pedido.csrPem };
}

export function archivoDelPedido(db: Base): { nombre: string; csr: string } {
  const { alias, csrPem, clavePem } = leerConfigArca(db);
  // A request without its key is treated as none, since no certificate could be matched to it.
  if (!csrPem || !clavePem) throw new ErrorUsuario('Todavía no generaste el pedido.', undefined, 404);
  return { nombre: `pedido-${alias ?? 'tvl'}.csr`, csr: csrPem };
}

export function cargarCertificado(db: Base, contenido: unknown, usuarioId: number): void {
  const { clavePem } = leerConfigArca(db);
  if (!clavePem) throw new ErrorUsuario('Primero generá el pedido de certificado.');
  const archivo = texto(contenido);
  // The length is checked before anything is parsed, and gets the same error as a file that can't
  // be read.
  if (archivo.length < 100 || archivo.length > 20_000) throw noEsCertificado();
  const { cuit, pem, vence, nombre } = leerCertificado(archivo, clavePem);
  const propio = soloDigitos(leerComercio(db)?.cuit ?? '');
  // Compared only when both are known: a certificate without a CUIT in its subject, or a business
  // without one, goes on.
  if (cuit && propio && cuit !== propio) {
    throw new ErrorUsuario('Ese certificado es de otro CUIT.', `Es del CUIT ${cuit}.`);
  }
  cambiarConfigArca(
    db,
    { certificadoPem: pem, certificadoVence: vence, certificadoNombre: nombre },
    usuarioId,
    'modificar',
    'Cargó el certificado de ARCA',
  );
}

/**
 * Throws unless a request may be made now: there must be a valid CUIT and, without `reemplazar`,
 * no certificate together with its key. Gives the business with a `cuit` that the types know isn't
 * null.
 */
function controlarPedido(db: Base, reemplazar: boolean): Comercio & { cuit: string } {
  const comercio = leerComercio(db);
  if (!comercio?.cuit || !cuitValido(comercio.cuit)) {
    throw new ErrorUsuario(
      'Primero cargá el CUIT del comercio.',
      'Está en Configuración → Datos del comercio.',
    );
  }
  const { certificadoPem, clavePem } = leerConfigArca(db);
  if (certificadoPem && clavePem && !reemplazar) {
    throw new ErrorUsuario(
      'Ya tenés un certificado cargado.',
      'Generar otro pedido lo deja sin efecto. Hacelo sólo si se vence o si cambiaste de PC.',
    );
  }
  return { ...comercio, cuit: comercio.cuit };
}
