/*
 * Gives the token routes' refusals in other languages, under keys that repeat the thrown Russian
 * wording exactly.
 */
import type { TextTable } from "../../contracts/texts";

export const texts: TextTable = {
  "Назови, для чего этот ключ": ["Say what this key is for", "Назаві, для чаго гэты ключ", "Бұл кілт не үшін екенін ата"],
  "Этот ключ уже отозван": ["This key has already been revoked", "Гэты ключ ужо адкліканы", "Бұл кілт кері қайтарылған"],
};
