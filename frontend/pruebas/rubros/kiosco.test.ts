/*
 * Runs the shared tests for `kiosco`, assigned `/fiado`, `/gastos`, `/etiquetas` and `/reportes`.
 */
import { probarRubro } from '../rubro.ts';

probarRubro('kiosco');
