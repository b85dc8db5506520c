/*
 * Runs the shared tests for `estetica`, assigned `/abonos`, `/recuento` and `/proveedores`.
 */
import { probarRubro } from '../rubro.ts';

probarRubro('estetica');
