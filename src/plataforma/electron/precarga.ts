/** Runs in each page of the main window before the page's own scripts, inside the sandbox. */
import { contextBridge, ipcRenderer, webFrame } from 'electron';
import { crearPuente, NOMBRE_PUENTE } from '../../puente.ts';

contextBridge.exposeInMainWorld(
  NOMBRE_PUENTE,
  crearPuente(
    (canal, argumentos) => ipcRenderer.invoke(canal, ...argumentos),
    (factor) => webFrame.setZoomFactor(factor),
  ),
);
