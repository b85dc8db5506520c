import { execFile } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** Runs `openssl` on that input. Fails with what it complained of. */
export function openssl(argumentos: readonly string[], entrada: string | Buffer = ''): Promise<string> {
  return new Promise((listo, fallo) => {
    const proceso = execFile('openssl', argumentos, (error, salida) =>
      error ? fallo(error) : listo(salida),
    );
    // It may be done before it reads: its exit tells how it went.
    proceso.stdin?.on('error', () => {}).end(entrada);
  });
}

/** Somebody who signs certificates, with their files in that folder. */
export async function autoridad(carpeta: string, nombre: string) {
  const [clave, certificado] = [join(carpeta, `${nombre}.key`), join(carpeta, `${nombre}.crt`)];
  const nueva = 'req -x509 -nodes -newkey ec -pkeyopt ec_paramgen_curve:P-256 -days 900'.split(' ');
  writeFileSync(certificado, await openssl([...nueva, '-subj', `/CN=${nombre}`, '-keyout', clave]));
  return {
    clave,
    certificado,
    /** Only if the request's own signature is right. */
    certificar: (csr: string, ...opciones: string[]) =>
      openssl(
        [
          'x509',
          '-req',
          '-days',
          '730',
          '-set_serial',
          '7',
          '-CA',
          certificado,
          '-CAkey',
          clave,
          ...opciones,
        ],
        csr,
      ),
    /** What a CMS says, if one of its certificates signed it. */
    verificar: (cms: string) =>
      openssl(['cms', '-verify', '-inform', 'DER', '-CAfile', certificado], Buffer.from(cms, 'base64')),
  };
}
