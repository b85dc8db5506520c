/** What only Windows does, through PowerShell. Paths and printer names travel in variables, never in the command. */
import type { Resultado } from '#shared/escritorio.ts';
import { esWindows, powershell, salioBien } from './plataforma/sistema.ts';

/**
 * The script opens the named printer and writes five raw bytes to it. Abrir stops at the first
 * call that fails and returns false, which the script turns into exit code 1, and so into a failed
 * promise here.
 */
export async function abrirCajon(impresora: string): Promise<Resultado> {
  if (!esWindows()) return { ok: false, error: 'Sólo en Windows' };
  // The C# in the script is compiled on each call, which counts towards these 20 seconds; going
  // over them ends PowerShell and counts as a failure.
  const pulso = powershell(SCRIPT_CAJON, { segundos: 20, variables: { TVL_IMPRESORA: impresora } });
  // An unknown printer, a script error and a timeout all end in the same message, because
  // salioBien keeps only whether it went well.
  return (await salioBien(pulso)) ? { ok: true } : { ok: false, error: 'La impresora no respondió' };
}

/** As a file, ready to be pasted into a chat. */
export async function copiarArchivo(ruta: string): Promise<boolean> {
  const variables = { TVL_RUTA: ruta };
  // LiteralPath takes brackets as they are: with a plain path, "ticket[1].pdf" would be read as a
  // pattern. Elsewhere than Windows it gives false without starting anything.
  return esWindows() && salioBien(powershell('Set-Clipboard -LiteralPath $env:TVL_RUTA', { variables }));
}

/**
 * The answer travels as the exit code, so a query that fails or runs out of time also reads as not
 * installed.
 */
export async function hayWhatsappEscritorio(): Promise<boolean> {
  return esWindows() && salioBien(powershell(BUSCAR_WHATSAPP));
}

/**
 * Either sign is enough: an installed package or a registered whatsapp link type. Silencing the
 * package query lets the registry test still decide when that one finds nothing.
 */
const BUSCAR_WHATSAPP =
  "if ((Get-AppxPackage -Name '*WhatsApp*' -ErrorAction SilentlyContinue) -or " +
  "(Test-Path 'Registry::HKEY_CLASSES_ROOT\\whatsapp')) { exit 0 } else { exit 1 }";

/** The drawer hangs on the ticket printer, which opens it on ESC p 0 25 250: pin 2, 50 ms on, 500 ms off. */
const SCRIPT_CAJON = `$ErrorActionPreference = 'Stop'
Add-Type -TypeDefinition @'
using System;
using System.Runtime.InteropServices;

public static class TvlCajon {
  [StructLayout(LayoutKind.Sequential, CharSet = CharSet.Unicode)]
  public class Documento { public string Nombre; public string Salida; public string Tipo; }

  [DllImport("winspool.drv", CharSet = CharSet.Unicode)]
  static extern bool OpenPrinter(string nombre, out IntPtr impresora, IntPtr ajustes);
  [DllImport("winspool.drv", CharSet = CharSet.Unicode)]
  static extern int StartDocPrinter(IntPtr impresora, int nivel, [In] Documento documento);
  [DllImport("winspool.drv")] static extern bool StartPagePrinter(IntPtr impresora);
  [DllImport("winspool.drv")] static extern bool WritePrinter(IntPtr impresora, byte[] datos, int largo, out int escritos);
  [DllImport("winspool.drv")] static extern bool EndPagePrinter(IntPtr impresora);
  [DllImport("winspool.drv")] static extern bool EndDocPrinter(IntPtr impresora);
  [DllImport("winspool.drv")] static extern bool ClosePrinter(IntPtr impresora);

  public static bool Abrir(string nombre) {
    IntPtr impresora;
    if (!OpenPrinter(nombre, out impresora, IntPtr.Zero)) return false;
    try {
      byte[] pulso = { 27, 112, 0, 25, 250 };
      int escritos;
      return StartDocPrinter(impresora, 1, new Documento { Nombre = "Torvelo cajon", Tipo = "RAW" }) != 0
        && StartPagePrinter(impresora)
        && WritePrinter(impresora, pulso, pulso.Length, out escritos);
    } finally {
      EndPagePrinter(impresora);
      EndDocPrinter(impresora);
      ClosePrinter(impresora);
    }
  }
}
'@
if (-not [TvlCajon]::Abrir($env:TVL_IMPRESORA)) { exit 1 }`;
