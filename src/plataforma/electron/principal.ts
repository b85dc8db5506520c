/** Where Electron starts the program. */
import { arrancar } from '../../main.ts';
import { plataformaElectron } from './index.ts';

void arrancar(plataformaElectron());
