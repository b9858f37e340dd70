// PLACEHOLDER
export function startDocuments(): void {}
