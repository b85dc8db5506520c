/*
 * Runs the shared tests for `bicicleteria`, which is assigned `/encargos` and the settings.
 */
import { probarRubro } from '../rubro.ts';

probarRubro('bicicleteria');
