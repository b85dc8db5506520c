/*
 * Runs the shared tests for `general`, assigned `/inicio`, `/usuarios` and `/caja`.
 */
import { probarRubro } from '../rubro.ts';

probarRubro('general');
