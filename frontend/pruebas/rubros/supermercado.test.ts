/*
 * Runs the shared tests for `supermercado`, whose assigned screen is `/productos`.
 */
import { probarRubro } from '../rubro.ts';

probarRubro('supermercado');
