/*
 * Runs the shared tests for `distribuidora`, which has no assigned screens.
 */
import { probarRubro } from '../rubro.ts';

probarRubro('distribuidora');
