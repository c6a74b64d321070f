export type { StoreApi, UseBoundStore } from "zustand";
export { create } from "zustand";
