import type { ComponentType } from 'react';

/**
 * The code of a page, loaded when the page is first shown or ahead. A page whose code is there appears at once, where
 * React's `lazy` would show a placeholder first.
 */
export class PageCode {
  readonly #import: () => Promise<ComponentType>;
  #loading: Promise<ComponentType> | null = null;
  #Page: ComponentType | null = null;

  constructor(importPage: () => Promise<ComponentType>) {
    this.#import = importPage;
  }

  /** Null until it is loaded. */
  get Page(): ComponentType | null {
    return this.#Page;
  }

  load(): Promise<ComponentType> {
    this.#loading ??= this.#import().then((Page) => {
      this.#Page = Page;
      return Page;
    });
    return this.#loading;
  }
}
