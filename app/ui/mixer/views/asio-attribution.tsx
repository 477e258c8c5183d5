import css from './asio-attribution.module.css';

/** Who owns the name of the driver standard that the desktop program speaks on Windows. */
export function AsioAttribution() {
  return (
    <section className={css.notice} aria-label="ASIO attribution">
      <img src="/asio/compatible.svg" width={60} height={24} alt="ASIO compatible" />
      <div>
        <h3>Optional Windows ASIO® multitrack input</h3>
        <p>ASIO is a trademark of Steinberg Media Technologies GmbH, registered in Europe and other countries.</p>
        <a href="/legal" target="_blank" rel="noreferrer">
          Third-party notices
        </a>
      </div>
    </section>
  );
}
