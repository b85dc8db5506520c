/*
 * Plays the tax agency for invoicing: it checks a voucher request, assigns it a made-up CAE and
 * answers later queries about it. The async operations first pass the simulated outage, then read
 * or write the books. These live in one JSON setting and not in the object, so two instances over
 * the same database see the same vouchers. Numbers must be requested in order, for each point of
 * sale and voucher type, because a request is accepted only for the last number plus one.
 */
import { randomInt } from 'node:crypto';
import { DOC, letraDeTipo, tipoComprobante, UMBRAL_IDENTIFICAR_CENTAVOS } from '#shared/arca.ts';
import { diaArgentino, soloDigitos } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { dato, ejecutar, sql } from '../../db/sql.ts';
import { borrarAjuste, guardarAjuste, leerAjuste } from '../nucleo/ajustes.ts';
import { campos } from '../nucleo/entrada.ts';
import {
  type Autorizacion,
  type Emitido,
  ErrorConexionArca,
  RechazoArca,
  type ServicioArca,
  type SolicitudCae,
  sinConexionConArca,
} from './tipos.ts';

const DIA_MS = 86_400_000;

/**
 * The receiver conditions accepted for each letter. C has no list, so it must be ruled out before
 * looking one up here.
 */
const CONDICIONES = { A: [1, 6, 13, 16], B: [4, 5, 7, 8, 9, 10, 15] };

/**
 * The books also keep the document type, which `consultar` takes out before answering.
 */
type Anotado = Emitido & { docTipo: number };

/**
 * The agency, played inside the database for a development build, with its books in the setting `arca_simulador`.
 * `arca_simulador_falla` makes it fail: "caido", or "perder_respuesta" once.
 */
export class SimuladorArca implements ServicioArca {
  readonly #db: Base;
  readonly #reloj: () => Date;

  /**
   * The clock is read anew at each request, so a test can pass its own and move the day.
   */
  constructor(db: Base, reloj = () => new Date()) {
    this.#db = db;
    this.#reloj = reloj;
  }

  /**
   * Parses the whole setting, unlike `#leer`. `#anotar` stores this result to give the books their
   * two objects before the first voucher.
   */
  estado() {
    const { ultimos, emitidos } = campos(leerAjuste(this.#db, 'arca_simulador'));
    return { ultimos: campos(ultimos), emitidos: campos(emitidos) };
  }

  falla(): unknown {
    return leerAjuste(this.#db, 'arca_simulador_falla');
  }

  async probar(): Promise<void> {
    this.#atender();
  }

  async ultimoAutorizado(puntoVenta: number, tipo: number): Promise<number> {
    this.#atender();
    return this.#ultimo(puntoVenta, tipo);
  }

  async solicitarCae(solicitud: SolicitudCae): Promise<Autorizacion> {
    this.#atender();
    // Every control runs even after one has objected, so a single rejection carries all the
    // reasons. A control that is met gives `false`, which the filter drops.
    const mensajes = [
      ...this.#controlarNumeracion(solicitud),
      ...controlarReceptor(solicitud),
      ...controlarImportes(solicitud),
      this.#controlarAsociado(solicitud),
    ].filter((mensaje) => typeof mensaje === 'string');
    if (mensajes.length > 0) throw new RechazoArca(mensajes);

    // The voucher is written down before the answer can be lost. The caller then gets a connection
    // error for a voucher that `consultar` does find, which is the case a retry has to cope with.
    const { cae, caeVence } = this.#anotar(solicitud);
    if (this.falla() === 'perder_respuesta') {
      // Cleared before throwing, so only this one answer is lost.
      borrarAjuste(this.#db, 'arca_simulador_falla');
      throw new ErrorConexionArca('Se cortó la conexión con ARCA.');
    }
    return { cae, caeVence, observaciones: [] };
  }

  async consultar(puntoVenta: number, tipo: number, numero: number): Promise<Emitido | undefined> {
    this.#atender();
    const anotado = this.#emitido(puntoVenta, tipo, numero);
    if (!anotado) return undefined;
    const { docTipo: _, ...emitido } = anotado;
    return emitido;
  }

  #atender(): void {
    if (this.falla() === 'caido') throw sinConexionConArca();
  }

  /**
   * With concept 1 the date may be 5 days away and must fall in the current month. On 3 March, 27
   * February is within the 5 days but is refused for its month. Other concepts get 10 days and no
   * rule about the month.
   */
  #controlarNumeracion({ puntoVenta, tipo, numero, fecha, concepto }: SolicitudCae) {
    const ultimo = this.#ultimo(puntoVenta, tipo);
    const hoy = diaArgentino(this.#reloj());
    const margen = concepto === 1 ? 5 : 10;
    return [
      numero !== ultimo + 1 && `El número de comprobante tiene que ser ${ultimo + 1}.`,
      Math.abs(Date.parse(fecha) - Date.parse(hoy)) > margen * DIA_MS &&
        `La fecha del comprobante no puede ser de más de ${margen} días antes o después de hoy.`,
      concepto === 1 &&
        fecha.slice(0, 7) !== hoy.slice(0, 7) &&
        'La fecha del comprobante tiene que ser de este mes.',
      fecha < (this.#emitido(puntoVenta, tipo, ultimo)?.fecha ?? '') &&
        'La fecha no puede ser anterior a la del último comprobante.',
    ];
  }

  #controlarAsociado({ tipo, asociado }: SolicitudCae): string | false {
    // A type is a credit note when it equals the note type of its own letter. Any other type
    // passes without an associated voucher.
    if (tipo !== tipoComprobante(letraDeTipo(tipo), 'nota_credito')) return false;
    if (!asociado) return 'La nota de crédito tiene que indicar la factura que corrige.';
    return (
      !this.#emitido(asociado.puntoVenta, asociado.tipo, asociado.numero) && 'La factura asociada no existe.'
    );
  }

  // The books grow by thousands of vouchers: SQLite reads and writes one of them without parsing the rest into objects.

  #ultimo(puntoVenta: number, tipo: number): number {
    // A numbering that hasn't begun reads as 0, so its first voucher has to be number 1.
    return Number(this.#leer(`$.ultimos."${puntoVenta}-${tipo}"`) ?? 0);
  }

  #emitido(puntoVenta: number, tipo: number, numero: number): Anotado | undefined {
    const anotado = this.#leer(`$.emitidos."${puntoVenta}-${tipo}-${numero}"`);
    return anotado ? JSON.parse(anotado) : undefined;
  }

  /**
   * `->` gives JSON text and not a plain value: a number comes as its digits and a voucher as an
   * object still to be parsed, which the two callers do.
   */
  #leer(camino: string): string | null | undefined {
    return dato<string | null>(
      this.#db,
      sql`SELECT valor -> ${camino} FROM ajustes WHERE clave = 'arca_simulador'`,
    );
  }

  #anotar({ puntoVenta, tipo, numero, fecha, totalCentavos, docNro, docTipo }: SolicitudCae): Anotado {
    // The CAE has 14 digits and starts with 7, as the random part stays below 9,999,999,999,999.
    // It expires ten days after the voucher's date: 25 March gives 4 April.
    const anotado: Anotado = {
      numero,
      fecha,
      totalCentavos,
      docNro: soloDigitos(docNro) || '0',
      docTipo,
      cae: String(70_000_000_000_000 + randomInt(9_999_999_999_999)),
      caeVence: new Date(Date.parse(fecha) + 10 * DIA_MS).toISOString().slice(0, 10),
    };
    // `json_set` doesn't create a missing parent object, and the UPDATE needs an existing row.
    // Without this step the first voucher would be lost silently.
    if (!this.#leer('$.ultimos')) guardarAjuste(this.#db, 'arca_simulador', this.estado());
    // One statement changes the last number and adds the voucher, so they can't disagree. `json()`
    // stores them as a number and an object; bare parameters would be stored as strings.
    ejecutar(
      this.#db,
      sql`UPDATE ajustes
          SET valor = json_set(valor, ${`$.ultimos."${puntoVenta}-${tipo}"`}, json(${String(numero)}),
                               ${`$.emitidos."${puntoVenta}-${tipo}-${numero}"`}, json(${JSON.stringify(anotado)}))
          WHERE clave = 'arca_simulador'`,
    );
    return anotado;
  }
}

function controlarReceptor({ tipo, condicionIvaReceptor, docTipo, docNro, totalCentavos }: SolicitudCae) {
  const letra = letraDeTipo(tipo);
  const anonimo = docTipo === DOC.ninguno;
  // The test for C comes first because `CONDICIONES` has no entry for it. An amount equal to the
  // threshold already requires an identified buyer.
  return [
    letra !== 'C' &&
      !CONDICIONES[letra].includes(condicionIvaReceptor) &&
      `La condición frente al IVA del cliente no corresponde a una factura ${letra}.`,
    letra === 'A' && docTipo !== DOC.cuit && 'La factura A necesita el CUIT del cliente.',
    anonimo && soloDigitos(docNro) !== '0' && 'Sin documento, el número tiene que ser 0.',
    anonimo &&
      totalCentavos >= UMBRAL_IDENTIFICAR_CENTAVOS &&
      'Por el importe, hay que identificar al cliente con DNI o CUIT.',
  ];
}

function controlarImportes({
  tipo,
  iva,
  totalCentavos,
  netoCentavos,
  ivaCentavos,
  exentoCentavos,
}: SolicitudCae) {
  // A C voucher carries no separate IVA, so net plus exempt must make up the whole total.
  if (letraDeTipo(tipo) === 'C') {
    return [
      (iva.length > 0 || ivaCentavos !== 0) && 'La factura C no lleva IVA discriminado.',
      netoCentavos + exentoCentavos !== totalCentavos && 'El total no coincide con el neto.',
    ];
  }
  // Amounts are whole cents, so they are compared exactly. Bases of 100,000 and 100,000 with IVA
  // of 21,000 and 10,500 need a net of 200,000, an IVA of 31,500 and, with nothing exempt, a total
  // of 231,500. An empty list passes only when net and IVA are both 0.
  return [
    iva.reduce((suma, a) => suma + a.importeCentavos, 0) !== ivaCentavos &&
      'La suma del IVA por alícuota no coincide con el IVA total.',
    iva.reduce((suma, a) => suma + a.baseCentavos, 0) !== netoCentavos &&
      'La suma de las bases no coincide con el neto gravado.',
    netoCentavos + ivaCentavos + exentoCentavos !== totalCentavos && 'El total no coincide con neto más IVA.',
  ];
}
