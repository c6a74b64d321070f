export type { StoreApi, UseBoundStore } from "zustand";
export { create, useStore } from "zustand";
