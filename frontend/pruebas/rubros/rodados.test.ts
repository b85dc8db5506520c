/*
 * Runs the shared tests for `rodados`, which has no assigned screens.
 */
import { probarRubro } from '../rubro.ts';

probarRubro('rodados');
