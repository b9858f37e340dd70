import type { Html } from "../html";
import type { Searchable, SearchScope } from "../list-search";
import type { ShipGallery } from "../media";
import type { MotionRuntime } from "../motion";

declare global {
  interface Globals {
    /** `safelyRunTarkelMotion((motion) => motion.acknowledgeSuccess(badge))`. Never throws. */
    safelyRunTarkelMotion(action: (motion: MotionRuntime) => void): void;

    openMediaLightbox(src: string, name?: string): void;
    showReceiptGallery(gallery: ShipGallery): Promise<void>;

    searchMatch(query: unknown, fields: readonly unknown[]): boolean;
    employeeMatchesSearch(
      employee: Searchable<"full_name" | "phone" | "telegram" | "level_code">,
      query: unknown,
    ): boolean;
    inventoryMatchesSearch(item: Searchable<"name" | "category" | "serial" | "aliases">, query: unknown): boolean;
    interviewMatchesSearch(interview: Searchable<"name" | "phone" | "cityName">, query: unknown): boolean;
    listSearchEmpty(query: string): Html;
    syncSearchClear(scope: SearchScope): void;
    resetListSearchInputs(): void;
    wireListSearch(): void;
  }
}
