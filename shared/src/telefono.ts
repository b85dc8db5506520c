import { soloDigitos } from './formato.ts';

/** An Argentine mobile as WhatsApp knows it, 549 and ten digits, however it was written down. */
export function numeroWhatsapp(telefono: string): string | null {
  const digitos = soloDigitos(telefono);
  if (/^\s*\+(?!\s*54)/.test(telefono)) return digitos;
  const nacional = digitos.replace(/^(00)?549?(?=\d{10})/, '').replace(/^0/, '');
  // The 15 of a local call stands after the area code, which has two to four digits.
  const sinQuince = nacional.length === 12 ? nacional.replace(/^(11|\d{3,4}?)15/, '$1') : nacional;
  // Without an area code, nobody can tell whose it is.
  return /^(11\d{8}|[23]\d{9})$/.test(sinQuince) ? `549${sinQuince}` : null;
}
