/*
 * Runs the shared tests for `chapa`, whose assigned screen is `/ordenes`.
 */
import { probarRubro } from '../rubro.ts';

probarRubro('chapa');
