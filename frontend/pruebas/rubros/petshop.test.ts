/*
 * Runs the shared tests for `petshop`, assigned `/listas` and `/presupuestos`.
 */
import { probarRubro } from '../rubro.ts';

probarRubro('petshop');
