import { expect, test } from 'vitest';
import {
  validateClick,
  validateInt,
  validatePoint,
  validateRegion,
  validateScroll,
  validateText,
} from './arguments.ts';
import { splitChord } from './key-chords.ts';

const SCREEN = { x: 0, y: 0, width: 1920, height: 1080 };

test.each([
  [validateInt('n', -2.5, -9, 9), -2],
  [validateInt('n', '5', 0, 9), 'Параметр n должен быть числом'],
  [validateInt('n', 9.5, 0, 9), 'Параметр n вне допустимого диапазона (0..9)'],
  [validatePoint({ x: 1919, y: 1079 }, SCREEN), { x: 1919, y: 1079 }],
  [validatePoint({ x: 1920, y: 5 }, SCREEN), 'Точка (1920, 5) вне экрана [0, 0, 1920x1080]'],
  [validateClick({ x: 1, y: 2 }), { x: 1, y: 2, button: 'left', count: 1 }],
  [
    validateClick({ x: 1, y: 2, button: 'up' }),
    'Параметр button должен быть left, right или middle',
  ],
  [validateScroll({ x: 1, y: 2, dx: 0 }), 'Укажите dx или dy, отличные от нуля'],
  [validateRegion(null), undefined],
  [validateRegion([1]), 'Параметр region должен быть объектом {x, y, width, height}'],
  [validateText('a\0'), 'Текст для ввода не должен содержать NUL-символы'],
  [validateText('a'.repeat(20_001)), 'Текст слишком длинный (максимум 20000 символов)'],
])('answers %j', (result, expected) => {
  expect(result.ok ? result.value : result.error).toEqual(expected);
});

test.each([
  ['ctrl++', ['ctrl', '+']],
  ['+', ['+']],
  ['ctrl+', ['ctrl']],
  ['a++b', ['a', '+b']],
])('reads the chord %s', (chord, keys) => {
  expect(splitChord(chord)).toEqual(keys);
});
