// A DOM without layout gives every element the size 0, and virtual lists then show nothing.
// Give each element a phone's width and a row's height, and scrollers a phone's height.
const size = (e: Element) => (/(auto|scroll)/.test((e as HTMLElement).style?.overflowY ?? "") ? 844 : 50);
const rect = (e: Element) => new DOMRect(0, 0, 390, size(e));
Element.prototype.getBoundingClientRect = function () {
  return rect(this);
};
for (const [k, f] of Object.entries({
  clientHeight: size,
  offsetHeight: size,
  clientWidth: () => 390,
  offsetWidth: () => 390,
}))
  Object.defineProperty(HTMLElement.prototype, k, {
    configurable: true,
    get(this: Element) {
      return f(this);
    },
  });

export {};

globalThis.ResizeObserver = class {
  constructor(private cb: ResizeObserverCallback) {}
  observe(target: Element) {
    const r = rect(target),
      box = [{ inlineSize: r.width, blockSize: r.height }];
    queueMicrotask(() =>
      this.cb(
        [{ target, contentRect: r, borderBoxSize: box, contentBoxSize: box, devicePixelContentBoxSize: box }],
        this,
      ),
    );
  }
  unobserve() {}
  disconnect() {}
} as unknown as typeof ResizeObserver;
