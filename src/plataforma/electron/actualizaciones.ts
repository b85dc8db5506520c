import { NsisUpdater } from 'electron-updater';
import type { ClienteActualizaciones } from '../index.ts';

/** It checks a download against the feed's SHA-512, and its signature against the publisher that the installer names. */
export function clienteActualizaciones(): ClienteActualizaciones {
  const cliente = new NsisUpdater();
  cliente.autoDownload = true;
  cliente.allowDowngrade = false;
  // A web installer fetches a second file that nobody signs.
  cliente.disableWebInstaller = true;
  cliente.logger = null;
  return {
    apuntarA: (url) => cliente.setFeedURL({ provider: 'generic', url }),
    escuchar(eventos) {
      cliente.on('checking-for-update', eventos.buscando);
      cliente.on('update-not-available', eventos.alDia);
      cliente.on('download-progress', ({ percent }) => eventos.progreso(percent));
      cliente.on('update-downloaded', eventos.descargada);
      cliente.on('error', eventos.error);
    },
    async revisar() {
      const resultado = await cliente.checkForUpdates();
      // A failed download arrives as an event too.
      resultado?.downloadPromise?.catch(() => {});
    },
    instalarAlSalir: (instalar) => (cliente.autoInstallOnAppQuit = instalar),
    salirEInstalar: () => cliente.quitAndInstall(true, true),
  };
}
