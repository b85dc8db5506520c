/*
 * Runs the shared tests for `lubricentro`, assigned `/compras` and `/frecuentes`.
 */
import { probarRubro } from '../rubro.ts';

probarRubro('lubricentro');
