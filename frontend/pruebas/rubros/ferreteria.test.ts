/*
 * Runs the shared tests for `ferreteria`, assigned `/cuenta-corriente` and `/actividad`.
 */
import { probarRubro } from '../rubro.ts';

probarRubro('ferreteria');
