// PLACEHOLDER
export function startStaffOperations(): void {}
