/** npm run medir [-- --productos N --ventas N]: how long what people feel takes in a large shop, beside its floor. */

import { cpSync, existsSync, mkdirSync, mkdtempSync, renameSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { parseArgs } from 'node:util';
import Database from 'better-sqlite3';
import { unirAlas } from '#servidor/alas.ts';
import { abrirBase, type Base } from '#servidor/db/conexion.ts';
import { correrMigraciones } from '#servidor/db/migraciones.ts';
import { columna, dato, sql } from '#servidor/db/sql.ts';
import { cajaParaVender, cerrarCaja } from '#servidor/lib/caja/caja.ts';
import { buscarIds, prepararBusqueda } from '#servidor/lib/catalogo/busqueda.ts';
import { libroProductos } from '#servidor/lib/catalogo/productos/exportacion.ts';
import { leerCodigo } from '#servidor/lib/catalogo/productos/leerCodigo.ts';
import { listarProductos } from '#servidor/lib/catalogo/productos/lista.ts';
import { listarClientes } from '#servidor/lib/clientes/ficha.ts';
import { funcionesActivas } from '#servidor/lib/nucleo/funciones.ts';
import { obtenerUsuario } from '#servidor/lib/nucleo/usuarios.ts';
import { listarVentas } from '#servidor/lib/ventas/ficha.ts';
import { registrarVentaDeCaja } from '#servidor/lib/ventas/registrar.ts';
import { crearServidor } from '#servidor/servidor.ts';
import { llenarEjemplo } from './index.ts';

interface Medida {
  que: string;
  veces: number;
  /** What has to be in place each time, without counting. */
  preparar?(): void;
  hacer(vez: number): unknown;
  /** The same rows, written or read with bare SQL on the same driver. */
  piso(vez: number): unknown;
}

const { values } = parseArgs({
  options: { productos: { type: 'string', default: '20000' }, ventas: { type: 'string', default: '100000' } },
});
const carpeta = mkdtempSync(join(tmpdir(), 'medir-'));
try {
  cpSync(negocio(Number(values.productos), Number(values.ventas)), join(carpeta, 'tvl.db'));
  const db = abrirBase(join(carpeta, 'tvl.db'));
  unirAlas(db);
  await prepararBusqueda(db);
  console.log('\n                                           mediana     peor     piso   veces el piso');
  for (const medida of medidas(db)) await medir(medida);
  db.close();
  await medir(abrirServicio(carpeta));
} finally {
  rmSync(carpeta, { recursive: true });
}

/** Made once and kept: it takes minutes to live through. */
function negocio(productos: number, ventas: number): string {
  const archivo = resolve(`datos-dev/medir/${productos}-${ventas}.db`);
  if (existsSync(archivo)) return archivo;
  console.log(`Un supermercado con ${productos} productos y ${ventas} ventas: se llena una sola vez.`);
  mkdirSync(resolve('datos-dev/medir'), { recursive: true });
  const enObra = `${archivo}.llenando`;
  rmSync(enObra, { force: true });
  const db = abrirBase(enObra);
  correrMigraciones(db);
  llenarEjemplo(db, { rubro: 'supermercado', productos, ventas });
  db.pragma('journal_mode = DELETE');
  db.close();
  renameSync(enObra, archivo);
  return archivo;
}

function medidas(db: Base): Medida[] {
  const funciones = funcionesActivas(db);
  const dueno = obtenerUsuario(db, 1);
  if (!dueno) throw new Error('El ejemplo no tiene dueño');
  const variantes = columna<number>(
    db,
    sql`SELECT v.id FROM variantes v JOIN productos p ON p.id = v.producto_id
        WHERE v.activo = 1 AND p.activo = 1 AND p.unidad = 'u' ORDER BY v.id`,
  );
  const codigos = columna<string>(db, sql`SELECT codigo FROM codigos WHERE activo = 1 ORDER BY id`);
  const de = <T>(lista: readonly T[], vez: number) => lista[(vez * 7919) % lista.length] as T;
  const vender = (vez: number) => {
    const items = [0, 1, 2, 3, 4].map((i) => ({ varianteId: de(variantes, vez * 5 + i), cantidad: 1 }));
    return registrarVentaDeCaja(db, { items }, dueno, undefined);
  };
  const { id: ventaId } = vender(0);
  const palabras = ['gal', 'gall', 'galle', 'agua', 'ja', 'jab', 'jabo', 'le', 'lec', 'ace', 'ye', 'fid'];
  const filasDe = (tabla: string, columnaId = 'id') => {
    const consulta = db.prepare(
      `SELECT * FROM ${tabla} WHERE ${columnaId} IN (SELECT value FROM json_each(?))`,
    );
    return (ids: readonly number[]) => consulta.all(JSON.stringify(ids));
  };

  const producto = filasDe('productos');
  const suyas = filasDe('variantes', 'producto_id');
  const susCodigos = filasDe('codigos', 'variante_id');
  const fichas = (ids: readonly number[]) => {
    producto(ids);
    susCodigos((suyas(ids) as { id: number }[]).map((v) => v.id));
  };
  const pagina = listarProductos(db, {}).productos.map((p) => p.id);
  const clientes = listarClientes(db).map((c) => c.id);
  const [cliente, cuenta] = [filasDe('clientes'), filasDe('cuenta_movimientos', 'cliente_id')];
  const ventas = listarVentas(db).map((v) => v.id);
  const [venta, renglones, pagos] = [
    filasDe('ventas'),
    filasDe('venta_items', 'venta_id'),
    filasDe('venta_pagos', 'venta_id'),
  ];
  const porCodigo = db.prepare(
    `SELECT p.id FROM codigos c JOIN variantes v ON v.id = c.variante_id JOIN productos p ON p.id = v.producto_id
     WHERE c.codigo = ? AND c.activo = 1`,
  );
  const buscar = db.prepare(
    'SELECT rowid FROM productos_busqueda WHERE productos_busqueda MATCH ? ORDER BY rank LIMIT 50',
  );
  const pasarVentas = db.prepare(
    'UPDATE ventas SET caja_id = ? WHERE id IN (SELECT id FROM ventas ORDER BY id DESC LIMIT 800)',
  );
  const sumasDeCaja = [
    `SELECT estado, COUNT(*), SUM(total_centavos + recargo_centavos) FROM ventas WHERE caja_id = ? GROUP BY estado`,
    `SELECT p.medio, SUM(p.importe_centavos + p.recargo_centavos)
     FROM ventas v JOIN venta_pagos p ON p.venta_id = v.id
     WHERE v.caja_id = ? AND v.estado = 'cerrada' GROUP BY p.medio`,
    'SELECT tipo, SUM(importe_centavos) FROM caja_movimientos WHERE caja_id = ? AND activo = 1 GROUP BY tipo',
    'SELECT tipo, medio, SUM(importe_centavos) FROM cobros WHERE caja_id = ? AND activo = 1 GROUP BY tipo, medio',
  ].map((consulta) => db.prepare(consulta));
  const anotarCierre = db.prepare('UPDATE cajas SET esperado_centavos = ? WHERE id = ?');

  return [
    {
      que: 'Registrar una venta de cinco renglones',
      veces: 300,
      hacer: vender,
      piso: copiarVenta(db, ventaId),
    },
    {
      que: 'Pasar un código por el lector',
      veces: 500,
      hacer: (vez) => leerCodigo(db, de(codigos, vez), funciones),
      piso: (vez) => fichas((porCodigo.all(de(codigos, vez)) as { id: number }[]).map((p) => p.id)),
    },
    {
      que: 'Buscar productos, en cada tecla',
      veces: 240,
      hacer: (vez) => buscarIds(db, de(palabras, vez)),
      piso: (vez) => buscar.all(`${de(palabras, vez)}*`),
    },
    {
      que: 'Una página de productos',
      veces: 50,
      hacer: () => listarProductos(db, {}),
      piso: () => fichas(pagina),
    },
    {
      que: 'Una página de clientes',
      veces: 50,
      hacer: () => listarClientes(db),
      piso: () => [cliente(clientes), cuenta(clientes)],
    },
    {
      que: 'Una página de ventas',
      veces: 50,
      hacer: () => listarVentas(db),
      piso: () => [venta(ventas), renglones(ventas), pagos(ventas)],
    },
    {
      que: 'Cerrar la caja de un día',
      veces: 20,
      // Another shift takes the same 800 sales.
      preparar: () => pasarVentas.run(cajaParaVender(db, dueno.id)),
      hacer: () => cerrarCaja(db, { contadoCentavos: 0 }, dueno.id),
      piso(vez) {
        const caja = dato<number>(db, sql`SELECT MAX(id) FROM cajas`);
        for (const suma of sumasDeCaja) suma.all(caja);
        anotarCierre.run(vez, caja);
      },
    },
    {
      que: 'Exportar los productos',
      veces: 3,
      hacer: () => libroProductos(db),
      piso: () => fichas(columna<number>(db, sql`SELECT id FROM productos WHERE activo = 1`)),
    },
  ];
}

/** Writes the rows of a sale again, and its stock, in one transaction. */
function copiarVenta(db: Base, id: number): () => void {
  type Fila = Record<string, unknown>;
  const copiar = (tabla: string, donde: string) => {
    const filas = db.prepare(`SELECT * FROM ${tabla} WHERE ${donde}`).all() as Fila[];
    const columnas = Object.keys(filas[0] ?? {}).filter((c) => c !== 'id');
    const insertar = db.prepare(
      `INSERT INTO ${tabla} (${columnas.join(', ')}) VALUES (${columnas.map((c) => `@${c}`).join(', ')})`,
    );
    return (cambios: Fila) => filas.map((f) => insertar.run({ ...f, ...cambios }).lastInsertRowid);
  };
  const venta = copiar('ventas', `id = ${id}`);
  const items = copiar('venta_items', `venta_id = ${id}`);
  const pagos = copiar('venta_pagos', `venta_id = ${id}`);
  const movimientos = copiar('movimientos_stock', `referencia = 'venta:${id}'`);
  const variantes = db.prepare(`SELECT variante_id FROM venta_items WHERE venta_id = ${id}`).pluck().all();
  const bajar = db.prepare('UPDATE variantes SET stock = stock - 1 WHERE id = ?');
  const ultimo = db.prepare('SELECT MAX(numero) FROM ventas').pluck();
  return db.transaction(() => {
    const [venta_id] = venta({ numero: Number(ultimo.get()) + 1 });
    items({ venta_id });
    pagos({ venta_id });
    movimientos({ referencia: `venta:${venta_id}` });
    for (const variante of variantes) bajar.run(variante);
  });
}

function abrirServicio(carpetaDatos: string): Medida {
  return {
    que: 'Abrir el servicio',
    veces: 5,
    async hacer() {
      const servidor = crearServidor({ carpetaDatos, urlServicio: null, modo: 'desarrollo' });
      await servidor.iniciar();
      await servidor.cerrar();
    },
    piso() {
      const db = new Database(join(carpetaDatos, 'tvl.db'));
      db.pragma('journal_mode = WAL');
      db.prepare('SELECT * FROM ajustes').all();
      db.close();
    },
  };
}

async function medir({ que, veces, preparar, hacer, piso }: Medida): Promise<void> {
  const tiempos = await cronometrar(veces, hacer, preparar);
  const pisos = await cronometrar(veces, piso);
  const ms = (t: number) => `${t.toFixed(t < 10 ? 2 : 0)} ms`.padStart(9);
  const mitad = (lista: readonly number[]) => lista[Math.floor(lista.length / 2)] ?? 0;
  const razon = (mitad(tiempos) / mitad(pisos)).toFixed(1);
  console.log(
    que.padEnd(40),
    ms(mitad(tiempos)),
    ms(tiempos.at(-1) ?? 0),
    ms(mitad(pisos)),
    razon.padStart(9),
  );
}

async function cronometrar(
  veces: number,
  hacer: (vez: number) => unknown,
  preparar?: () => void,
): Promise<number[]> {
  const tiempos: number[] = [];
  for (let vez = 1; vez <= veces; vez++) {
    preparar?.();
    const antes = performance.now();
    await hacer(vez);
    tiempos.push(performance.now() - antes);
  }
  return tiempos.sort((a, b) => a - b);
}
