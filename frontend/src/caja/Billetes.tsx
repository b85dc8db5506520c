/*
 * Draws one field per note in `BILLETES` and one for the coins, and hands each edit to the caller
 * as a whole new count. It holds no state of its own: the count and its total come in from the
 * caller, and Enter and the other moving keys go through `pasar`.
 */
import type { KeyboardEvent } from 'react';
import { BILLETES, type Conteo } from '#shared/ventas.ts';
import { CampoDinero, CampoNumero } from '@/nucleo/componentes/Campos.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { PASOS_ENTRE_CAMPOS, pasarDeCampo } from '@/nucleo/teclado/campos.ts';
import clases from './Caja.module.css';
import { nombreBillete } from './secciones.ts';

/** One hand holds the notes: the other types how many, and Enter goes on to the next pile. */
export function Billetes({
  valor,
  alCambiar,
  total,
}: {
  /**
   * Keyed by face value in pesos, plus `monedas`. Three notes of 1000, for instance, show as 3 ×
   * 1000 × 100 = 300000 centavos.
   */
  valor: Conteo;
  alCambiar(valor: Conteo): void;
  total: number;
}) {
  const campo = (clave: string | number) => ({
    valor: valor[clave] ?? null,
    // An emptied field is stored as undefined and reads back as null, so it isn't a typed 0.
    alCambiar: (cuantos: number | null) => alCambiar({ ...valor, [clave]: cuantos ?? undefined }),
    onKeyDown: pasar,
  });
  return (
    <div className={clases.billetes}>
      {BILLETES.map((billete, lugar) => (
        <div key={billete}>
          <span className="cifra">{nombreBillete(billete)}</span>
          <CampoNumero
            aria-label={`Billetes de ${nombreBillete(billete)}`}
            placeholder="0"
            maxLength={4}
            autoFocus={lugar === 0}
            {...campo(billete)}
          />
          {valor[billete] ? <Dinero c="dimmed" centavos={valor[billete] * billete * 100} /> : null}
        </div>
      ))}
      <div>
        <span>Monedas</span>
        <CampoDinero
          aria-label="Monedas, en pesos"
          placeholder="0"
          className={clases.monedas}
          {...campo('monedas')}
        />
      </div>
      <output className={clases.contado} aria-label="Total contado">
        Total <Dinero centavos={total} />
      </output>
    </div>
  );
}

/** From the last field, Enter sends the form. */
function pasar(evento: KeyboardEvent<HTMLInputElement>): void {
  const paso = PASOS_ENTRE_CAMPOS[evento.key];
  // The key keeps its usual effect unless the focus really moved.
  if (paso && !evento.ctrlKey && pasarDeCampo(evento.currentTarget, paso)) evento.preventDefault();
}
