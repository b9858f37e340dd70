// PLACEHOLDER
export function startPortalGalleriesStats(): void {}
