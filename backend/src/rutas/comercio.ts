/*
 * Connects the addresses of the shop's data and settings to the functions that read and store
 * them, handing each one the same database. The handlers only unpack the request and shape the
 * answer. Rounding, instalments and minimum margin are read without a guard, while their changes
 * go through configurar, which adds the permission check, the transaction and the log line.
 */
import type { Base } from '../db/conexion.ts';
import { cambiarComercio } from '../lib/arca/facturas.ts';
import { guardarCuotas, leerCuotas } from '../lib/caja/cuotas.ts';
import { guardarMargenMinimo, margenMinimo } from '../lib/catalogo/margenMinimo.ts';
import { guardarRedondeo, redondeoDelComercio } from '../lib/catalogo/redondeo.ts';
import { CONDICIONES_IVA, leerComercio } from '../lib/nucleo/comercio.ts';
import { campos } from '../lib/nucleo/entrada.ts';
import { cambiarFuncion, funcionesComercio } from '../lib/nucleo/funciones.ts';
import { requiere, usuarioDe } from '../middleware/guardias.ts';
import { configurador } from './configurar.ts';
import { Router } from './router.ts';

/** The business's own data, and the small settings that hold for all of it. */
export function rutasComercio(db: Base): Router {
  const r = Router();
  const ver = (que: string) => requiere('configuracion', 'ver', que);
  const configurar = configurador(db);

  // A shop whose data are not loaded yet answers null, since JSON would drop an undefined field
  // from the object altogether.
  r.get('/', ver('ver los datos del comercio'), () => ({
    comercio: leerComercio(db) ?? null,
    condicionesIva: CONDICIONES_IVA,
  }));
  r.patch('/', requiere('configuracion', 'editar', 'cambiar los datos del comercio'), (p) =>
    cambiarComercio(db, campos(p.body), usuarioDe(p).id),
  );

  r.get('/redondeo', () => ({ redondeo: redondeoDelComercio(db) }));
  // configurar gives back a guard and a handler, so the pair is spread into the route and the
  // guard comes first.
  r.put(
    '/redondeo',
    ...configurar('el redondeo de precios', (p) => ({
      redondeo: guardarRedondeo(db, campos(p.body).redondeo),
    })),
  );

  r.get('/funciones', ver('ver la configuración'), () => funcionesComercio(db));
  r.put('/funciones', (p) => cambiarFuncion(db, campos(p.body), usuarioDe(p)));

  r.get('/cuotas', () => leerCuotas(db));
  r.put('/cuotas', ...configurar('las cuotas', (p) => guardarCuotas(db, p.body)));

  r.get('/margen-minimo', () => ({ porcentaje: margenMinimo(db) }));
  r.put(
    '/margen-minimo',
    ...configurar('la ganancia mínima', (p) => ({
      porcentaje: guardarMargenMinimo(db, campos(p.body).porcentaje),
    })),
  );
  return r;
}
