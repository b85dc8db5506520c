/*
 * Runs the shared tests for `ropa`, assigned `/ventas`, `/promociones` and `/facturas`.
 */
import { probarRubro } from '../rubro.ts';

probarRubro('ropa');
