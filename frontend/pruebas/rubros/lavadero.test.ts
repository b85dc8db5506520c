/*
 * Runs the shared tests for `lavadero`, which has no assigned screens.
 */
import { probarRubro } from '../rubro.ts';

probarRubro('lavadero');
