/*
 * Makes RSA keys and certificate requests, reads the certificates that come back, and signs texts
 * as CMS messages. Node's own crypto handles keys and X.509 reading, while asn1js and pkijs build
 * the structures that Node doesn't. Both kinds of signature go through `paraFirmar`, which turns a
 * Node key into a Web Crypto one. The key that `generarPedido` gives must be kept, since
 * `leerCertificado` and `firmarCms` need that same one.
 */
import {
  createHash,
  createPrivateKey,
  generateKeyPair,
  type KeyObject,
  webcrypto,
  X509Certificate,
} from 'node:crypto';
import { promisify } from 'node:util';
import * as asn1 from 'asn1js';
import * as pki from 'pkijs';
import { fechaLocalISO, soloDigitos } from '#shared/formato.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';

/** The cryptography by which the agency knows the business. Keys are made, and things signed, off the thread. */

const OID = {
  pais: '2.5.4.6',
  organizacion: '2.5.4.10',
  nombre: '2.5.4.3',
  numeroDeSerie: '2.5.4.5',
  tipoDeContenido: '1.2.840.113549.1.9.3',
  resumen: '1.2.840.113549.1.9.4',
  horaDeFirma: '1.2.840.113549.1.9.5',
} as const;

/** A new key, and the request with which the agency makes its certificate. */
export async function generarPedido(
  cuit: string,
  razonSocial: string,
  alias: string,
): Promise<{ clavePem: string; csrPem: string }> {
  // The promise form generates the key in the thread pool, so requests go on being served
  // meanwhile.
  const { publicKey, privateKey } = await promisify(generateKeyPair)('rsa', { modulusLength: 2048 });
  const pedido = new pki.CertificationRequest({
    subject: sujeto([
      [OID.pais, new asn1.PrintableString({ value: 'AR' })],
      [OID.organizacion, new asn1.Utf8String({ value: limpiar(razonSocial) })],
      [OID.nombre, new asn1.Utf8String({ value: limpiar(alias) })],
      [OID.numeroDeSerie, new asn1.PrintableString({ value: `CUIT ${soloDigitos(cuit)}` })],
    ]),
    subjectPublicKeyInfo: pki.PublicKeyInfo.fromBER(
      new Uint8Array(publicKey.export({ type: 'spki', format: 'der' })),
    ),
    attributes: [],
  });
  // Signing comes after the subject and the public key are set, since the signature covers both.
  await pedido.sign(await paraFirmar(privateKey), 'SHA-256');
  // PEM wants its base64 in lines of 64 characters.
  const lineas = enBase64(pedido.toSchema()).match(/.{1,64}/g) ?? [];
  return {
    clavePem: privateKey.export({ type: 'pkcs1', format: 'pem' }).toString(),
    csrPem: ['-----BEGIN CERTIFICATE REQUEST-----', ...lineas, '-----END CERTIFICATE REQUEST-----', ''].join(
      '\n',
    ),
  };
}

/** As much of a name as a request's subject takes. */
export function limpiar(nombre: string): string {
  // NFD parts each accent from its letter, and the filter then drops the accent along with any
  // other sign: "Peña & Cía." becomes "Pena  Cia.", with both spaces kept.
  const simple = nombre.normalize('NFD').replace(/[^A-Za-z\d .,-]/g, '');
  // A name written wholly in signs or in another alphabet leaves nothing, and the subject can't go
  // empty.
  return simple.trim().slice(0, 60) || 'Torvelo';
}

/**
 * A function, so that each failure throws an error of its own; loading a certificate uses it too,
 * for a file of an impossible length.
 */
export const noEsCertificado = () =>
  new ErrorUsuario(
    'Ese archivo no es un certificado.',
    'Bajá de ARCA el certificado (termina en .crt) y elegilo de nuevo.',
  );

/** Whether it has expired is for the agency's login to say. */
export function leerCertificado(contenido: string, clavePem: string) {
  // Throws if the text is no certificate, so from here on there is one to compare.
  const { certificado, esRsa } = abrirCertificado(contenido.trim());
  // A certificate with a key that isn't RSA is turned down before the comparison, with the same
  // message.
  if (!esRsa || !certificado.checkPrivateKey(createPrivateKey(clavePem))) {
    throw new ErrorUsuario(
      'Ese certificado no corresponde a este pedido.',
      'Puede ser de otra PC o de un pedido anterior. Volvé a cargar en ARCA el último pedido que generó Torvelo.',
    );
  }
  // The CUIT comes from the subject's serial number, where the request put it as "CUIT " and its
  // digits. It is null when nothing is left of it, and the caller then skips its comparison.
  const delSujeto = new Map(Object.entries(certificado.toLegacyObject().subject ?? {}));
  return {
    vence: fechaLocalISO(new Date(certificado.validTo)),
    nombre: String(delSujeto.get('CN') ?? ''),
    cuit: soloDigitos(String(delSujeto.get('serialNumber') ?? '')) || null,
    pem: certificado.toString(),
  };
}

/** The text inside a CMS signed with that certificate, in base64. */
export async function firmarCms(
  contenido: string,
  certificadoPem: string,
  clavePem: string,
): Promise<string> {
  // These same bytes are enclosed and hashed: a digest of anything else would make the signature
  // invalid.
  const bytes = new TextEncoder().encode(contenido);
  // Node reads the PEM and gives its DER bytes, which are what pkijs takes.
  const certificado = pki.Certificate.fromBER(new Uint8Array(new X509Certificate(certificadoPem).raw));
  const atributo = (type: string, valor: asn1.AsnType) => new pki.Attribute({ type, values: [valor] });
  const encapContentInfo = new pki.EncapsulatedContentInfo({ eContentType: pki.ContentInfo.DATA });
  // Given to the constructor it would be cut into pieces, which DER doesn't allow.
  encapContentInfo.eContent = new asn1.OctetString({ valueHex: bytes });
  // With signed attributes, the signature covers them and not the text itself. The text is tied to
  // it by its digest among them, so digest, content type and time must all be in place before
  // signing.
  const firmado = new pki.SignedData({
    version: 1,
    encapContentInfo,
    certificates: [certificado],
    signerInfos: [
      new pki.SignerInfo({
        version: 1,
        sid: new pki.IssuerAndSerialNumber({
          issuer: certificado.issuer,
          serialNumber: certificado.serialNumber,
        }),
        signedAttrs: new pki.SignedAndUnsignedAttributes({
          type: 0,
          // In the order of their encodings, as DER wants a set.
          attributes: [
            atributo(OID.tipoDeContenido, new asn1.ObjectIdentifier({ value: pki.ContentInfo.DATA })),
            atributo(OID.horaDeFirma, new asn1.UTCTime({ valueDate: new Date() })),
            atributo(
              OID.resumen,
              new asn1.OctetString({ valueHex: createHash('sha256').update(bytes).digest() }),
            ),
          ],
        }),
      }),
    ],
  });
  // The 0 is the position of the only signer in `signerInfos`.
  await firmado.sign(await paraFirmar(createPrivateKey(clavePem)), 0, 'SHA-256');
  // A CMS travels inside a ContentInfo that says which kind it is; the signed data alone wouldn't
  // be recognised.
  const cms = new pki.ContentInfo({ contentType: pki.ContentInfo.SIGNED_DATA, content: firmado.toSchema() });
  return enBase64(cms.toSchema());
}

/** Each part in a set of its own, so that they keep their order: the library would put them all in one. */
function sujeto(partes: readonly [oid: string, valor: asn1.AsnType][]): pki.RelativeDistinguishedNames {
  const conjuntos = partes.map(
    ([oid, valor]) =>
      new asn1.Set({
        value: [new asn1.Sequence({ value: [new asn1.ObjectIdentifier({ value: oid }), valor] })],
      }),
  );
  // Encoded and read back, so the library takes the sets as they were built here.
  return pki.RelativeDistinguishedNames.fromBER(new asn1.Sequence({ value: conjuntos }).toBER());
}

/**
 * Takes PEM text or bare base64, whose line breaks and spaces are removed first.
 */
function abrirCertificado(contenido: string): { certificado: X509Certificate; esRsa: boolean } {
  // The public key is read in here too, so one that can't be decoded ends in the same error as a
  // broken file.
  try {
    const certificado = new X509Certificate(
      contenido.includes('BEGIN CERTIFICATE')
        ? contenido
        : Buffer.from(contenido.replace(/\s/g, ''), 'base64'),
    );
    return { certificado, esRsa: certificado.publicKey.asymmetricKeyType === 'rsa' };
  } catch {
    throw noEsCertificado();
  }
}

/**
 * The stored key is PKCS#1, which Web Crypto doesn't import, so it is exported again as PKCS#8.
 * The result can sign but not be exported.
 */
function paraFirmar(clave: KeyObject): Promise<webcrypto.CryptoKey> {
  const algoritmo = { name: 'RSASSA-PKCS1-v1_5', hash: 'SHA-256' };
  return webcrypto.subtle.importKey(
    'pkcs8',
    clave.export({ type: 'pkcs8', format: 'der' }),
    algoritmo,
    false,
    ['sign'],
  );
}

/**
 * DER in one line of base64; the request cuts it into lines afterwards.
 */
const enBase64 = (estructura: asn1.Sequence) => Buffer.from(estructura.toBER()).toString('base64');
