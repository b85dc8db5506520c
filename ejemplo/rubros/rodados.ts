/*
 * Assembles the record of a car and motorcycle dealer from its own shelves plus two borrowed from
 * the oil-change shop. Staff entries start from the standard role helpers, and two of them are
 * then widened with extra permissions by a small local function. Both the function and the
 * imported shelves must be ready before the record is built, because the calls and the spreads run
 * while the module loads. Borrowed shelves keep their rows and supplier from the source module, so
 * edits there show up here too.
 */
import { type Empleado, encargado, type Negocio, vendedor } from '../negocio.ts';
import { ACEITES, BATERIAS } from './lubricentro.ts';

/**
 * Returns a new employee whose permissions are the role's own with the extra ones laid on top.
 * Since mas is spread last, it wins on a shared key: if the role already had a value for
 * operaciones, 'editar' replaces it, and keys not named in mas stay as they were. The entry passed
 * in is not modified. Just nombre and permisos are carried over, so an optional field added to
 * Empleado later would be lost here without a compile error unless it is copied as well.
 */
const tambien = ({ nombre, permisos }: Empleado, mas: Empleado['permisos']): Empleado => ({
  nombre,
  permisos: { ...permisos, ...mas },
});

/**
 * Tyre sizes contain slashes of their own, so alternatives must be separated by a slash with
 * spaces around it: '90/90-18 64.900 / 110/80-17 98.900' is two tyres, not four pieces. The oils
 * move to 'Lubricantes' with sale 13 instead of 26, and the batteries join the local 'Repuestos'
 * shelf. Batteries restate sale 3, the same as in the source, which keeps this shop's figure fixed
 * if the other changes; gana is not restated and follows the source.
 */
export const RODADOS: Negocio = {
  comercio: 'Automotores y Motos del Oeste',
  domicilio: 'Av. Gaona 5120, Ramos Mejía',
  dueno: 'Fernando Zabaleta',
  empleados: [
    tambien(encargado('Marina Costas'), {
      unidades: 'editar',
      operaciones: 'editar',
      cobranza: 'editar',
      tramites: 'editar',
    }),
    tambien(vendedor('Nicolás Ibarra'), { operaciones: 'editar', interesados: 'editar' }),
    vendedor('Joaquín Zabaleta'),
  ],
  horario: { semana: '9-19', sabado: '9-14' },
  picos: [11, 17],
  ventasPorDia: 12,
  renglones: 1.7,
  pagan: { efectivo: 24, transferencia: 28, credito: 24, debito: 14, qr: 7, cuenta: 3 },
  clientes: 80,
  estantes: [
    {
      categoria: 'Cascos',
      proveedor: 'Importadora Dos Ruedas',
      gana: 55,
      sale: 14,
      lista: `
        Casco integral  | Cumbral, Blindaje | S 119.900 / M 119.900 / L 119.900 / XL 119.900
        Casco rebatible | Cumbral           | M 179.900 / L 179.900 / XL 179.900
        Casco abierto   | Blindaje          | M 69.900 / L 69.900
        Casco infantil  | Blindaje          | 74.900
        Visor           | Cumbral           | transparente 24.900 / ahumado 26.900`,
    },
    {
      categoria: 'Indumentaria',
      proveedor: 'Importadora Dos Ruedas',
      gana: 60,
      sale: 12,
      lista: `
        Campera con protecciones | Asfalto, Cumbral | M 189.900 / L 189.900 / XL 189.900
        Guantes                  | Asfalto, Cumbral | M 39.900 / L 39.900 / XL 39.900
        Traje de lluvia          | Asfalto          | L 59.900 / XL 59.900
        Botas                    | Asfalto          | 41 169.900 / 42 169.900 / 43 169.900
        Chaleco refractario      | Asfalto          | 14.900
        Cuellito térmico         | Asfalto          | 9.900`,
    },
    {
      categoria: 'Accesorios',
      proveedor: 'Autoaccesorios Once',
      gana: 70,
      sale: 26,
      lista: `
        Baúl para moto            | Cabina   | 30 L 79.900 / 45 L 119.900
        Candado de disco          | Pestillo | 24.900 / con alarma 49.900
        Linga                     | Pestillo | 1,2 m 29.900
        Soporte para celular      | Cabina   | moto 19.900 / auto 11.900
        Cubremoto                 | Cabina   | 34.900
        Alarma                    | Cabina   | moto 59.900 / auto 89.900
        Pulpo elástico            |          | 6.900
        Puños calefaccionados     | Cabina   | 69.900
        Alfombra                  | Cabina   | juego x 4 34.900
        Cubreasientos             | Cabina   | juego 64.900
        Kit de seguridad          | Extinta  | matafuego y balizas 49.900
        Cubrevolante              | Cabina   | 14.900
        Sensor de estacionamiento | Cabina   | 44.900
        Portapatente              |          | 7.900
        Intercomunicador          | Cabina   | 149.900
        Cargador USB              | Cabina   | moto 16.900 / auto 13.900
        Parabrisas universal      | Silueta  | 54.900
        Defensa lateral           | Silueta  | 89.900
        Alforjas                  | Asfalto  | par 98.900
        Red para baúl             | Asfalto  | 9.900
        Perfumina                 | Aromauto | pino 2.400 / vainilla 2.400`,
    },
    {
      categoria: 'Repuestos',
      proveedor: 'Motopartes Liniers',
      gana: 50,
      sale: 32,
      lista: `
        Kit de transmisión   | Eslabón, Cadenal | 110 cc 39.900 / 150 cc 52.900 / 250 cc 89.900
        Cubierta para moto   | Ripio, Rodaje    | 2.75-17 49.900 / 90/90-18 64.900 / 110/80-17 98.900
        Cámara para moto     | Inflada          | 17" 11.900 / 18" 12.900
        Pastillas de freno   | Frenol           | 110 cc 12.900 / 150 cc 14.900 / 250 cc 19.900
        Zapatas de freno     | Frenol           | 9.900
        Filtro de aire       | Filtrosur        | 110 cc 6.900 / 150 cc 8.900
        Bujía                | Chispazo         | 5.900
        Espejo               | Silueta          | par 17.900
        Manija de freno      | Frenol           | 5.900
        Cable de acelerador  |                  | 4.900
        Cable de embrague    |                  | 4.900
        Farol delantero      | Faroluz          | 38.900
        Juego de juntas      | Sincro           | 110 cc 14.900
        Carburador           | Sincro           | 110 cc 49.900
        Kit de cilindro      | Sincro           | 110 cc 79.900 / 150 cc 98.900
        Amortiguador trasero | Estable          | par 69.900
        Disco de embrague    | Acople           | juego 24.900
        Rulemán de rueda     | Bolilla          | 6.900
        Faro trasero         | Faroluz          | 21.900
        Giros                | Faroluz          | par 11.900
        Bocina               | Faroluz          | 9.900
        Pata de cambio       | Silueta          | 8.900
        Pedalines            | Silueta          | par 12.900`,
    },
    { ...ACEITES, categoria: 'Lubricantes', sale: 13 },
    { ...BATERIAS, categoria: 'Repuestos', sale: 3 },
  ],
};
