/** programa.ts BROWSER FOLDER: the program as `npm start` opens it in a browser, with that folder as its project. */
import { arrancar } from '../main.ts';
import { plataformaNavegador } from '../plataforma/navegador/index.ts';

const [navegador = '', carpeta = ''] = process.argv.slice(2);
await arrancar(plataformaNavegador(navegador, { instalado: false, version: '0.1.0', carpeta }));
