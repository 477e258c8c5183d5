/*
 * Sets its content between the ASIO logo and the trademark line, so a caller gives only a heading,
 * a label and a body. The attribution below fills that frame with a link to the legal page.
 */
import type { ReactNode } from 'react';
import css from './asio-attribution.module.css';

/**
 * The label stays in `rest` and is spread on the section, which gives the section its accessible
 * name.
 */
type AsioNoticeProps = { readonly 'aria-label': string; readonly heading: string; readonly children: ReactNode };

/** Wherever the driver standard is named, its logo and its owner stand with it. */
export function AsioNotice({ heading, children, ...rest }: AsioNoticeProps) {
  return (
    <section className={css.notice} {...rest}>
      <img src="/asio/compatible.svg" width={60} height={24} alt="ASIO compatible" />
      <div>
        <h3>{heading}</h3>
        {children}
        <p>ASIO is a trademark of Steinberg Media Technologies GmbH, registered in Europe and other countries.</p>
      </div>
    </section>
  );
}

export function AsioAttribution() {
  return (
    <AsioNotice aria-label="ASIO attribution" heading="Optional Windows ASIO® multitrack input">
      <a href="/legal" target="_blank" rel="noreferrer">
        Third-party notices
      </a>
    </AsioNotice>
  );
}
