// The shell calls the browser's window, zoom and display functions from here (see ../extension.ts).
chrome.system.display.onDisplayChanged.addListener(() => globalThis.tvlMonitores?.(''));
globalThis.tvlLista = true;
