/** A question or a message of the host, with a row of buttons. */
export type MessageBox<Button extends string = string> = {
  readonly kind: 'question' | 'warning' | 'error';
  readonly message: string;
  readonly detail?: string;
  readonly buttons: readonly Button[];
  /** Has the focus: Enter chooses it. */
  readonly preferred: NoInfer<Button>;
  /** What Escape means, and a box that goes away unanswered. */
  readonly cancel: NoInfer<Button>;
};

/** What a file dialog is opened for. */
export type FileWish = {
  readonly purpose: 'open' | 'save' | 'folder';
  readonly title: string;
  /** The kind of file that is shown; its extension has no point. */
  readonly filter?: { readonly name: string; readonly extension: string };
  /** A name, or a whole path. */
  readonly suggestion?: string;
};

/** A file dialog as the console draws it. */
export type FileChoice = Pick<FileWish, 'purpose' | 'title' | 'filter'> & {
  readonly folder: string;
  readonly name: string;
  /** Folders that people go to often. */
  readonly places: readonly FolderEntry[];
};

export type FolderEntry = { readonly name: string; readonly path: string; readonly isFolder: boolean };

export type FolderListing = {
  readonly path: string;
  /** Absent at the top. */
  readonly parent?: string;
  /** Folders first, then the files of the wanted kind. */
  readonly entries: readonly FolderEntry[];
};
