import { chmodSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { activarActualizaciones } from './actualizador.ts';
import { origenesPropios } from './guardias.ts';
import { activarImpresion } from './impresion.ts';
import { activarPantallaCliente, direccionPantallaCliente } from './pantallaCliente.ts';
import { plataformaDePrueba } from './pruebas/plataforma.ts';
import { activarSoporteRemoto } from './soporteRemoto.ts';

const PROPIA = 'http://127.0.0.1:4317/ventas';
const AJENA = 'http://127.0.0.1:43170/';
const propio = origenesPropios('http://127.0.0.1:4317', 'file:///pantallas');
const SIN_IMPRESORA = { ok: false, error: 'Elegí la impresora de tickets en Configuración' };

const sistema = process.platform;
const estarEn = (value: NodeJS.Platform) => Object.defineProperty(process, 'platform', { value });
afterEach(() => {
  estarEn(sistema);
  vi.unstubAllEnvs();
});

const programa = { instalado: true, version: '1.0.0', carpeta: '' };
const enlaces: string[] = [];
const pedir = plataformaDePrueba({
  programa,
  actualizaciones: undefined,
  alQuitarMonitor() {},
  abrirEnlace: async (direccion) => void enlaces.push(direccion),
});
activarImpresion(propio);
activarSoporteRemoto(propio);
activarPantallaCliente(() => PROPIA, propio);
activarActualizaciones(propio, null, '');

test.each([
  ['tvl:pdf', AJENA, '<p>', { fallo: 'Pedido de impresión de una página ajena' }],
  [
    'tvl:info',
    'http://127.0.0.1:4317@example.com/',
    null,
    { fallo: 'Pedido de impresión de una página ajena' },
  ],
  ['tvl:pantallaCliente', 'data:text/html,', true, { fallo: 'No permitido' }],
  ['tvl:actualizacion', AJENA, null, { fallo: 'No permitido' }],
  ['tvl:buscarActualizacion', AJENA, null, { fallo: 'No permitido' }],
  ['tvl:instalarActualizacion', AJENA, null, { fallo: 'No permitido' }],
  ['tvl:ayudaRemota', 'no es una dirección', null, { ok: false, error: 'No permitido.' }],
  ['tvl:ayudaRemota', PROPIA, null, { ok: false, error: 'Funciona en el programa instalado en Windows.' }],
  ['tvl:imprimir', PROPIA, 7, { ok: false, error: 'Ticket inválido' }],
  ['tvl:pdf', PROPIA, '.'.repeat(15_000_001), { ok: false, error: 'Comprobante inválido' }],
  ['tvl:copiarTexto', PROPIA, '.'.repeat(200_001), false],
  ['tvl:mostrarArchivo', PROPIA, '/etc/passwd', false],
  ['tvl:cajon', PROPIA, '', SIN_IMPRESORA],
  ['tvl:cajon', PROPIA, '.'.repeat(301), SIN_IMPRESORA],
  ['tvl:cajon', PROPIA, '.'.repeat(300), { ok: false, error: 'Sólo en Windows' }],
])('%s refuses what it must, asked from %s (%#)', async (canal, direccion, argumento, respuesta) => {
  estarEn('linux');
  expect(await pedir(canal, direccion, argumento)).toEqual(respuesta);
});

test.each(['http://a:1', 'http://a:1/', 'http://a:1/?x=/#y', 'http://a:1#y?z'])(
  'the customer page of %s',
  (base) => {
    expect(direccionPantallaCliente(base)).toBe('http://a:1/#pantalla-cliente');
  },
);

// Shell scripts stand in for the programs of Windows.
test.skipIf(sistema === 'win32')('on Windows, it runs its programs and answers by how they end', async () => {
  const carpeta = (programa.carpeta = carpetaDePrueba());
  const poner = (nombre: string, ordenes: string, mode = 0o755) =>
    writeFileSync(join(carpeta, nombre), `#!/bin/sh\ncd '${carpeta}'\n${ordenes}`, { mode });
  const leer = (nombre: string) => readFileSync(join(carpeta, nombre), 'utf8');
  vi.stubEnv('PATH', carpeta);
  estarEn('win32');

  const impresora = "EPSON'; Remove-Item C:\\ #";
  poner('powershell.exe', 'printf %s "$*" > comando; printf %s "$TVL_IMPRESORA" > impresora');
  expect(await pedir('tvl:cajon', PROPIA, impresora)).toEqual({ ok: true });
  expect(leer('impresora')).toBe(impresora);
  expect(leer('comando')).not.toContain('EPSON');
  expect(await pedir('tvl:copiarArchivo', PROPIA, 'C:\\datos\\tvl.db')).toBe(false);
  expect(await pedir('tvl:abrirWhatsapp', PROPIA)).toBe('escritorio');

  poner('powershell.exe', 'exit 1');
  expect(await pedir('tvl:cajon', PROPIA, impresora)).toEqual({
    ok: false,
    error: 'La impresora no respondió',
  });
  expect(await pedir('tvl:abrirWhatsapp', PROPIA)).toBe('web');
  const chat = 'https://wa.me/549?text=Hola';
  for (const direccion of [chat, 'file:///etc/passwd'])
    expect(await pedir('tvl:abrirWhatsapp', PROPIA, direccion)).toBe('web');
  expect(enlaces).toEqual(['whatsapp://', 'https://web.whatsapp.com/', chat, 'https://web.whatsapp.com/']);

  const ayuda = () => pedir('tvl:ayudaRemota', PROPIA);
  expect(await ayuda()).toMatchObject({ error: expect.stringContaining('Falta el programa de ayuda.') });
  mkdirSync(join(carpeta, 'soporte'));
  poner('soporte/rustdesk.exe', '', 0o644);
  expect(await ayuda()).toMatchObject({ error: expect.stringContaining('No se pudo abrir el programa') });
  chmodSync(join(carpeta, 'soporte/rustdesk.exe'), 0o755);
  expect(await ayuda()).toEqual({ ok: true });
});
