// What stands around an expense: its receipt files, the catalogue of categories, and files shared from the phone.
import type { ExpenseKind, ExpenseRecord } from "./expenses";

export interface ExpenseFileRecord {
  id: string;
  name: string;
  mime: string;
  size: number;
}

/** GET /api/expenses/:id/files */
export interface ExpenseFilesReply {
  ok: true;
  items: ExpenseFileRecord[];
  /** Broken links that were left out of the list. */
  missing: number;
  expense: ExpenseRecord;
}

/** POST /api/expenses/:id/files, and the DELETE of one. `expense` is the record as it is afterwards. */
export interface ExpenseFileReply {
  ok: true;
  item: ExpenseFileRecord;
  expense: ExpenseRecord;
}

export interface ExpenseCategory {
  id: string;
  name: string;
  sortOrder: number;
  /** A switched-off one is not offered, and stays on the expenses that carry it. */
  active: boolean;
}

/** GET /api/expense-categories, with `all=1` also the switched-off ones. */
export interface ExpenseCategoriesReply {
  ok: true;
  items: ExpenseCategory[];
  canManage: boolean;
}

/** GET /api/share/staged */
export interface SharedStagedReply {
  ok: true;
  items: ExpenseFileRecord[];
}

declare global {
  interface Globals {
    /**
     * For a new one of the current city. Any kind but "ad" is an ordinary expense. Pressed where no city's book is open, it
     * goes first to the city for which something was left unsaved, and then to the one in view.
     */
    openExpenseDialog(
      kind?: ExpenseKind | "income",
      from?: { cityInView: string | undefined },
    ): Promise<boolean | undefined>;
    openRejectedExpenseEditor(item: ExpenseRecord | null | undefined): Promise<boolean | undefined>;
    expenseFormIsSaving?(): boolean | undefined;
    finbOpenFiles(id: string): Promise<unknown>;
    /** Files for a card of the board. Answers how many were attached or wait on the device. */
    finbUploadFiles(id: string, files: readonly File[]): Promise<number | undefined>;
    /** Files for a row of the classic list. Answers whether none failed. */
    uploadExpenseReceiptFile(id: string, files: readonly File[]): Promise<boolean | undefined>;
    /** Answers whether there was anything to choose a place for. */
    offerSharedFiles(): Promise<boolean | undefined>;
    /** Nothing when the editor could not be loaded. */
    openExpenseCategoryEditor?(): Promise<boolean | undefined>;
  }
}
