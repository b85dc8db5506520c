/** Stands in for Electron, whose binary can't be had everywhere: the program starts, opens its windows and ends on it. */
const { EventEmitter } = require('node:events');
const { resolve } = require('node:path');

/** Whatever else is asked of it comes to nothing. */
const nada = new Proxy(() => {}, {
  get: (_, clave) => (clave === 'then' ? undefined : nada),
  apply: () => nada,
});

class BrowserWindow extends EventEmitter {
  webContents = nada;
  isDestroyed = () => false;
  maximize() {}
  show() {}
  destroy = () => this.emit('closed');

  async loadURL(direccion) {
    console.log(`Ventana en ${direccion.slice(0, 100)}`);
  }
}

const app = Object.assign(new EventEmitter(), {
  commandLine: nada,
  isPackaged: false,
  getVersion: () => '0.1.0',
  getAppPath: () => __dirname.replace(/node_modules.*/, 'dist/programa'),
  getPath: (cual) => resolve(cual),
  whenReady: async () => {},
  requestSingleInstanceLock: () => true,
  exit: (codigo) => process.exit(codigo),
});
process.once('SIGTERM', () => app.emit('will-quit', { preventDefault() {} }));

module.exports = new Proxy({ app, BrowserWindow }, { get: (tiene, que) => tiene[que] ?? nada });
