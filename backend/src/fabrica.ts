/**
 * What the maker sets when building a release. Everything else is configured where the system runs.
 */

/** The Torvelo online service, and the addresses to try when it can't be reached. */
export const URL_SERVICIO = 'https://servicio.torvelo.example';
export const URLS_SERVICIO_RESPALDO: readonly string[] = ['https://respaldo.torvelo.example'];

/** Checks the answers with which support unlocks an owner's access. Support keeps the private half. */
export const CLAVE_PUBLICA_TVL = `-----BEGIN PUBLIC KEY-----
MCowBQYDK2VwAyEAjZkOxGzeIm8Wt7oWOFpE+iXwaMGdwRjS3Zj9PY5u+7M=
-----END PUBLIC KEY-----`;

/**
 * The online service knows each installation by values derived with these labels, and support signs
 * with the last one. Once one installation exists they can never change.
 */
export const ETIQUETA_NUMERO = 'torvelo/instalacion/numero/1:';
export const ETIQUETA_PRUEBA = 'torvelo/instalacion/prueba/1';
export const ETIQUETA_DESBLOQUEO = 'torvelo/desbloqueo/1:';

/**
 * A copy on the internet is found and opened with these, on any PC and years later. Once released they can never
 * change: the copies made until then would be lost.
 */
export const ETIQUETA_BUSCADOR = 'tvl/copias/buscar/1:';
export const AAD_SOBRE = 'tvl/copias/sobre/1';
export const AAD_NOTA = 'tvl/copias/nota/1';
export const ETIQUETA_ID_ADJUNTO = 'tvl/adjunto:';
export const ETIQUETA_CLAVE_ADJUNTOS = 'tvl/archivos/1:';
export const ETIQUETA_HUELLA_CLAVE = 'tvl/copias/huella/1';

/** How Windows knows the program, in the taskbar and among the installed ones. It can never change either. */
export const ID_APLICACION = 'ar.tvl.gestion';

/** The name on the certificate that signs the installers. An update signed by anybody else is thrown away. */
export const EDITOR = 'Torvelo';
