export type MenuAction = {
  /** Also tells the entries of one menu apart. */
  readonly label: string;
  readonly onSelect: () => void;
  readonly danger?: boolean;
  readonly disabled?: boolean;
  /** It asks for itself where something would be lost, as does a control that it only works. */
  readonly asksItself?: boolean;
};

export type ControlMenu = {
  readonly label: string;
  readonly detail?: string;
  /** The browser's own menu opens instead. */
  readonly native?: boolean;
  readonly actions: readonly MenuAction[];
};
