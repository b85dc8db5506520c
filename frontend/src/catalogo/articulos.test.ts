/*
 * Pins down how a product's variants are offered, how typed words pick one of them, and which sale
 * lines a scanned code may mean. Each table runs one function, or two that work together, over
 * small hand-made variants, where mostly the id, size, stock and active flag matter.
 */
import { expect, test } from 'vitest';
import { suyosEntre, talleYColorEn, type Variante, varianteSegura, variantesEnUso } from './articulos.ts';

/**
 * `satisfies` checks the fixture against `Variante` without widening it, so the cases can spread
 * it and set a colour.
 */
const variante = (id: number, talle: string | null, stock: number, activo = true) =>
  ({ id, talle, color: null, stock, activo, precioCentavos: null, codigos: [] }) satisfies Variante;

// In the last case the M has 5 in stock but is inactive, and the sizeless one has 0, so nothing
// passes the filter and all the active ones are offered: [1].
test.each([
  ['never had sizes', [variante(1, null, 0)], [1]],
  ['got sizes and has none left from before', [variante(1, null, 0), variante(2, 'M', 0)], [2]],
  ['got sizes and still has some from before', [variante(1, null, 3), variante(2, 'M', 0)], [1, 2]],
  ['got sizes after more was sold than there was', [variante(1, null, -2), variante(2, 'M', 0)], [2]],
  ['has a size that is no longer sold', [variante(1, null, 0), variante(2, 'M', 5, false)], [1]],
])('what is offered of a product that %s', (_, variantes, ids) => {
  expect(variantesEnUso({ variantes }).map((v) => v.id)).toEqual(ids);
});

/**
 * Variant 0 has neither size nor colour and no stock, so it is never offered here. The name
 * contains "Blanco", which is why that word is dropped from a search even though variant 3 has
 * that colour.
 */
const remera = {
  nombre: 'Remera manga larga Blanco Nieve',
  variantes: [
    variante(0, null, 0),
    { ...variante(1, 'S', 0), color: 'Negro' },
    { ...variante(2, 'M', 0), color: 'Negro' },
    { ...variante(3, 'M', 0), color: 'Blanco' },
    { ...variante(4, 'M', 0), color: 'Azul marino' },
    { ...variante(5, 'XL', 0), color: 'Rojo' },
    { ...variante(6, 'L', 0), color: 'Verde/Gris' },
  ],
};

test.each([
  ['remera negro s', 'negro s', 1],
  ['remera m azul', 'm azul', 4],
  ['remera larga marino', 'marino', 4],
  ['remera xl', 'xl', 5],
  ['remera roja', 'roja', 5],
  ['remeras rojas xl', 'rojas xl', 5],
  ['remera azules', 'azules', 4],
  ['remera grises', 'grises', 6],
  ['remera verde/gris', 'verde/gris', 6],
  // Several are left: somebody chooses among them.
  ['remera m', 'm', undefined],
  ['remera negra', 'negra', undefined],
  // None has both.
  ['remera s azul', 's azul', undefined],
  // A team, and no colour of it.
  ['remera rojinegros', '', undefined],
  // What the name itself says is no choice.
  ['remera blanco', '', undefined],
])('"%s" says "%s" of the sizes and colours', (escrito, dicho, elegida) => {
  expect([talleYColorEn(escrito, remera), varianteSegura(remera, escrito)?.id]).toEqual([dicho, elegida]);
});

/**
 * Here the ids stand for sizes, so a list such as [M, S, S] reads as the lines of a sale.
 */
const [SIN_TALLE, S, M] = [1, 2, 3];

test.each([
  ['a code of one size', S, [M, S, S], [S, S]],
  ['a code of one size that is not there', S, [M], []],
  ['a code of them all', null, [M, S], [M, S]],
  ['a code of one size, where it left before there were any', S, [M, SIN_TALLE], [SIN_TALLE]],
  ['a code of another article', null, [9], []],
])('%s means these of the lines', (_, varianteId, renglones, suyos) => {
  // The sizeless variant is the fallback: a code of S finds its line only because no line has S
  // itself.
  const variantes = [variante(SIN_TALLE, null, 0), variante(S, 'S', 0), variante(M, 'M', 0)];
  const deLaVenta = renglones.map((id) => ({ varianteId: id }));
  const hallados = suyosEntre({ producto: { variantes }, varianteId }, deLaVenta);
  expect(hallados.map((r) => r.varianteId)).toEqual(suyos);
});
