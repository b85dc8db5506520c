/*
 * Runs the shared tests for `taller`, assigned `/vender`, `/vehiculos` and `/agenda`.
 */
import { probarRubro } from '../rubro.ts';

probarRubro('taller');
