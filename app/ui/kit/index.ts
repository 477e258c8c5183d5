export { Button, type ButtonProps } from './button.tsx';
export { Column, Grid, Panel, Row } from './layout.tsx';
