/*
 * Cuts one page out of a complete list and tells the caller whether and where to go on.
 */
import { readWhole } from "./fields";
import type { Body } from "./http";

interface PageSize {
  usual: number;
  most: number;
}

const PAGE_SIZE: PageSize = { usual: 50, most: 200 };

/**
 * Absent, null and empty all count as 0 here, whereas a `limit` of 0 is not replaced by the usual
 * size.
 */
function readPlace(value: unknown): number {
  return readWhole(value || 0, "Начало страницы", 0, Number.MAX_SAFE_INTEGER);
}

function readLimit({ limit }: Body, { usual, most }: PageSize): number {
  return readWhole(limit ?? usual, "Число записей", 1, most);
}

/** The page that a call asks for by `offset` and `limit`. */
export function pageOf<Item>(all: readonly Item[], input: Body, size = PAGE_SIZE) {
  const [offset, limit] = [readPlace(input.offset), readLimit(input, size)];
  // With 120 items, offset 100 and limit 50, 150 < 120 fails: 20 items come back and `nextOffset`
  // is null.
  const hasMore = offset + limit < all.length;
  const items = all.slice(offset, offset + limit);
  return { items, total: all.length, offset, limit, hasMore, nextOffset: hasMore ? offset + limit : null };
}
