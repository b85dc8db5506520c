/*
 * Maps the catalogue's HTTP routes onto the library: search, records, stock, labels, price raises,
 * valuation and downloads. Guards decide who gets in, then handlers read the loose query or body
 * into typed values and pass on the author of a change. Some reads are open to people who merely
 * pick products; for them veTodo chooses a reduced answer. Validation of most values is left to
 * the functions called.
 */
import { texto } from '#shared/formato.ts';
import { alcanza, type Permisos, puedeElegir, veLaLista } from '#shared/permisos.ts';
import { buscarTipicos } from '#shared/tipicos.ts';
import type { Base } from '../db/conexion.ts';
import { urlAdjunto } from '../lib/archivos/adjuntos.ts';
import { suyoAfuera } from '../lib/catalogo/afuera.ts';
import { datosCatalogo, listaMostrador } from '../lib/catalogo/catalogoImpreso.ts';
import { type Catalogos, leerCatalogos } from '../lib/catalogo/catalogos.ts';
import { ajustarStock, sumarAlStock } from '../lib/catalogo/cuantosHay.ts';
import {
  asignarCodigosInternos,
  datosEtiquetas,
  guardarOpcionesEtiquetas,
  leerIds,
  leerOpcionesEtiquetas,
  variantesConPrecioNuevo,
} from '../lib/catalogo/etiquetas.ts';
import { aumentoMasivo, verAumento } from '../lib/catalogo/productos/aumento.ts';
import { abrirBolsa } from '../lib/catalogo/productos/bolsas.ts';
import { curvaTalles } from '../lib/catalogo/productos/curva.ts';
import { crearDesdeCaja } from '../lib/catalogo/productos/desdeCaja.ts';
import { buscarParaElegir, codigoParaElegir, fichaParaElegir } from '../lib/catalogo/productos/elegir.ts';
import { libroProductos } from '../lib/catalogo/productos/exportacion.ts';
import { obtenerProducto } from '../lib/catalogo/productos/ficha.ts';
import {
  cambiarActivo,
  completar,
  crearProducto,
  marcarEtiquetasImpresas,
  modificarProducto,
} from '../lib/catalogo/productos/guardar.ts';
import { leerCodigo } from '../lib/catalogo/productos/leerCodigo.ts';
import { type FiltroProductos, listarBorrados, listarProductos } from '../lib/catalogo/productos/lista.ts';
import { listarMovimientos } from '../lib/catalogo/productos/movimientos.ts';
import { pasarARetazo } from '../lib/catalogo/productos/retazos.ts';
import { libroValuacion, valuacionDelComercio } from '../lib/catalogo/valuacion.ts';
import { agregarLote } from '../lib/catalogo/vencimientos.ts';
import { campos, diasPedidos, idDe, idDelCamino, listaDe } from '../lib/nucleo/entrada.ts';
import { sinPermiso } from '../lib/nucleo/errores.ts';
import { funcionesActivas } from '../lib/nucleo/funciones.ts';
import { leerRubro } from '../lib/nucleo/rubro.ts';
import { elige, requiere, requiereDueno, requiereFuncion, usuarioDe } from '../middleware/guardias.ts';
import { enviarXlsx } from './descargas.ts';
import { creado, hecho, type Peticion, Router } from './router.ts';

/** The catalogue. Fixed paths come before `/:id`. */
export function rutasProductos(db: Base): Router {
  const r = Router();
  // The words in braces are filled in with the shop's own name for its products before anyone
  // reads the message.
  const ver = requiere('productos', 'ver', 'ver los {productos}');
  // Wider than ver: it also admits those who need to choose a product for something else. Handlers
  // behind it must therefore check veTodo before answering in full.
  const elegir = elige('productos', 'ver los {productos}');
  const conCodigo = elige('productos', 'ver los {productos}', ({ query }) => Boolean(query.c));
  const editar = requiere('productos', 'editar', 'cambiar {productos}');
  const etiquetas = requiere('productos', 'ver', 'imprimir etiquetas');
  const catalogo = requiere('productos', 'ver', 'armar el catálogo');
  const vender = requiere('ventas', 'ver', 'vender');
  const abrirBolsas = requiere('ventas', 'ver', 'abrir bolsas');
  const soloDueno = requiereDueno('Cuánto vale el stock lo ve el dueño.');
  // The parameter type is taken from the guard itself, so only feature names it accepts will
  // compile.
  const funcion = (cual: Parameters<typeof requiereFuncion>[1]) => requiereFuncion(db, cual);

  // Both branches read the same filter; what differs is how much of each product comes back.
  r.get('/', elegir, (p) =>
    veTodo(p) ? listarProductos(db, leerFiltro(p.query)) : buscarParaElegir(db, leerFiltro(p.query)),
  );
  r.get('/borrados', ver, () => listarBorrados(db));
  r.get('/catalogos', (p) => catalogosPara(db, usuarioDe(p).permisos));
  // The code is looked up once, and the result is cut down afterwards for those who may not see
  // everything.
  r.get('/leer-codigo', conCodigo, (p) => {
    const leido = leerCodigo(db, texto(p.query.c).trim(), funcionesActivas(db));
    return veTodo(p) ? leido : codigoParaElegir(leido);
  });
  r.get('/exportar', ver, async () => {
    const { nombre, libro } = await libroProductos(db);
    return enviarXlsx(nombre, libro);
  });
  // Owner only: permission to edit products is not enough, neither here nor for the download.
  r.get('/valuacion', soloDueno, (p) => valuacionDelComercio(db, p.query.por));
  r.get('/valuacion/exportar', soloDueno, async (p) =>
    enviarXlsx('Valor del stock', await libroValuacion(db, p.query.por)),
  );
  // Guards run in the order given, so a missing permission is reported before a missing feature.
  r.get('/lista-precios', ver, funcion('lista_mostrador'), (p) =>
    listaMostrador(db, {
      categorias: leerIds(p.query.categorias),
      sinCategoria: p.query.sinCategoria === '1',
    }),
  );
  r.get('/curva-talles', ver, funcion('curva_talles'), (p) =>
    curvaTalles(db, idDe(p.query.categoriaId) || undefined),
  );
  r.get('/catalogo', catalogo, (p) =>
    datosCatalogo(
      db,
      {
        ids: leerIds(p.query.ids),
        categoriaId: idDe(p.query.categoriaId) || undefined,
        soloConStock: p.query.soloConStock === '1',
      },
      (foto) => urlAdjunto(foto, true),
    ),
  );
  // Guarded by selling rather than by products, because the till offers these suggestions. A shop
  // with no trade set gets an empty list.
  r.get('/tipicos', vender, (p) => {
    const rubro = leerRubro(db);
    return rubro ? buscarTipicos(rubro, texto(p.query.q)) : [];
  });

  r.get('/etiquetas/datos', etiquetas, (p) => datosEtiquetas(db, leerIds(p.query.variantes)));
  r.get('/etiquetas/precio-nuevo', etiquetas, (p) =>
    variantesConPrecioNuevo(db, idDe(p.query.aumento) || undefined),
  );
  r.get('/etiquetas/config', etiquetas, () => leerOpcionesEtiquetas(db));
  r.put('/etiquetas/config', etiquetas, (p) => guardarOpcionesEtiquetas(db, p.body));
  r.post('/etiquetas/codigos', editar, (p) => ({
    asignados: asignarCodigosInternos(db, leerIds(campos(p.body).variantes), usuarioDe(p).id),
  }));
  r.post('/etiquetas-impresas', etiquetas, (p) => ({
    marcados: marcarEtiquetasImpresas(db, leerIds(campos(p.body).ids), listaDe(campos(p.body).impresas)),
  }));

  // Only a literal true applies the raise; anything else, the string "true" included, gives the
  // preview. At 10%, 120,000 is shown as 132,000 without being stored.
  r.post('/aumento', editar, (p) => {
    const entrada = campos(p.body);
    const { id } = usuarioDe(p);
    return entrada.aplicar === true ? aumentoMasivo(db, entrada, id, true) : verAumento(db, entrada, id);
  });
  // Asks for the sales permission on purpose: whoever is at the till can register an unknown item
  // without being able to edit the catalogue.
  r.post('/desde-caja', vender, (p) =>
    creado(crearDesdeCaja(db, campos(p.body), usuarioDe(p).id, funcionesActivas(db))),
  );
  r.post('/variantes/:vid/ajuste', editar, (p) => {
    const entrada = campos(p.body);
    const varianteId = idProducto(p.params.vid);
    // Two ways to change stock share this path. Without entra, stock is the counted total, so 3
    // units sent as 1 record -2; with entra present, even as null, the entry is added to what
    // there is.
    return entrada.entra === undefined
      ? ajustarStock(db, varianteId, entrada.stock, entrada.motivo, usuarioDe(p).id)
      : sumarAlStock(db, varianteId, entrada, usuarioDe(p).id);
  });
  r.get('/variantes/:vid/afuera', ver, (p) => suyoAfuera(db, idProducto(p.params.vid)));
  r.post('/variantes/:vid/lotes', funcion('vencimientos'), editar, (p) => {
    const { vencimiento, cantidad } = campos(p.body);
    return creado(agregarLote(db, idProducto(p.params.vid), vencimiento, cantidad, usuarioDe(p).id));
  });

  // Comes after the fixed GET paths: Express takes the first match, so "valuacion" or "borrados"
  // would otherwise be read as an id.
  r.get('/:id', elegir, (p) => {
    const ficha = obtenerProducto(db, id(p));
    return veTodo(p) ? ficha : fichaParaElegir(ficha);
  });
  r.get('/:id/movimientos', ver, (p) => listarMovimientos(db, id(p), p.query));
  r.post('/', editar, (p) =>
    creado(crearProducto(db, campos(p.body), usuarioDe(p).id, funcionesActivas(db))),
  );
  r.patch('/:id', editar, (p) => {
    const datos = campos(p.body);
    // The fields are saved first, so a rejected value stops the request before the product is
    // marked as completed.
    const ficha = modificarProducto(db, id(p), datos, usuarioDe(p).id, funcionesActivas(db));
    // Completes only when asked with a literal true and the saved record is still pending;
    // otherwise the record just saved is the answer.
    return datos.completado === true && ficha.paraCompletar ? completar(db, id(p)) : ficha;
  });
  r.post('/:id/abrir-bolsa', abrirBolsas, (p) => {
    // The default of one bag covers a missing field only; null or text goes on to abrirBolsa as
    // sent.
    const { bolsas = 1 } = campos(p.body);
    return abrirBolsa(db, id(p), bolsas, usuarioDe(p).id).producto;
  });
  r.post(
    '/:id/retazo',
    editar,
    (p) => pasarARetazo(db, id(p), campos(p.body), usuarioDe(p).id, funcionesActivas(db)).producto,
  );
  // Deleting and recovering are the same switch with opposite values, so the record outlives its
  // deletion.
  r.post('/:id/borrar', editar, (p) => cambiarActivo(db, id(p), false, usuarioDe(p).id), hecho);
  r.post('/:id/recuperar', editar, (p) => cambiarActivo(db, id(p), true, usuarioDe(p).id), hecho);
  return r;
}

/**
 * Shared by product and variant ids. Something that is no id, such as "cero" or "0", ends in the
 * same not-found message as an unknown product.
 */
const idProducto = (valor: unknown) => idDelCamino(valor, 'ese {producto}');
const id = (p: Peticion) => idProducto(p.params.id);

/** What products are grouped by, priced in and bought from, for every form that offers it. */
function catalogosPara(db: Base, permisos: Permisos): Catalogos {
  // Access to suppliers brings the full set, even without access to products. With products alone
  // the suppliers are withheld, and with neither the request is refused before anything is read.
  const conProveedores = puedeElegir('proveedores', permisos);
  if (!conProveedores && !puedeElegir('productos', permisos)) throw sinPermiso('ver los {productos}');
  const catalogos = leerCatalogos(db);
  // Keeps the property as an empty list, so forms get the same shape whatever the permissions.
  return conProveedores ? catalogos : { ...catalogos, proveedores: [] };
}

/** Whoever buys reads what things cost on every purchase. */
const veTodo = (p: Peticion) => {
  // Either permission is enough: the product list itself, or at least viewing suppliers.
  const { permisos } = usuarioDe(p);
  return veLaLista('productos', permisos) || alcanza(permisos.proveedores, 'ver');
};

function leerFiltro(query: Peticion['query']): FiltroProductos {
  // A flag is on only as "1"; pocoStock=true or a missing key both count as off.
  const si = (clave: string) => query[clave] === '1';
  return {
    q: texto(query.q),
    categoriaId: idDe(query.categoriaId) || undefined,
    pocoStock: si('pocoStock'),
    vencenPronto: si('vencenPronto'),
    etiquetasViejas: si('etiquetasViejas'),
    sinVentas: si('sinVentas'),
    sinVentasDias: diasPedidos(query.sinVentasDias, 30),
    margenBajo: si('margenBajo'),
    sinPrecio: si('sinPrecio'),
    paraCompletar: si('paraCompletar'),
    fraccionados: si('fraccionados'),
    retazos: si('retazos'),
    orden: texto(query.orden) || undefined,
    dir: texto(query.dir),
    limite: query.limite,
    desde: query.desde,
  };
}
