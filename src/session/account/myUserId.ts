import { useAuthStore } from "./authStore";

/** Empty while nobody is signed in. */
export function myUserId(): string {
  return useAuthStore.getState().user?.id ?? "";
}

export function useMyUserId(): string {
  return useAuthStore((state) => state.user?.id ?? "");
}
