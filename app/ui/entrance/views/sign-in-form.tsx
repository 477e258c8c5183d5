import { type ChangeEvent, useEffect, useRef } from 'react';
import { Button, TextField } from '../../kit/index.ts';
import type { AccountSession } from '../engine/account-session.ts';
import { type AccountForm, choosesPassword, type GateState } from '../model/account-gate.ts';
import css from './sign-in-form.module.css';

type SignInFormProps = { readonly session: AccountSession; readonly gate: GateState };

export function SignInForm({ session, gate }: SignInFormProps) {
  const { mode, setupToken, busy } = gate;
  const choosing = choosesPassword(gate);
  const form = useRef<HTMLFormElement>(null);

  // Typing can begin at once, where something is still to be filled in.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another form has other fields
  useEffect(() => {
    const inputs = form.current?.querySelectorAll('input') ?? [];
    [...inputs].find((input) => !input.value)?.focus();
  }, [mode, setupToken]);

  const field = (name: keyof AccountForm) => ({
    size: 'large' as const,
    value: gate.form[name],
    onChange: (event: ChangeEvent<HTMLInputElement>) => session.edit({ [name]: event.target.value }),
  });

  return (
    <form
      ref={form}
      className={css.form}
      // The form's own sentences say what is missing.
      noValidate
      onSubmit={(event) => {
        event.preventDefault();
        void session.submitAccountForm();
      }}
    >
      <fieldset className={css.modes} aria-label="Account">
        <Button pressed={mode === 'create'} size="large" onClick={() => session.choose('create')}>
          Create Account
        </Button>
        <Button pressed={mode === 'signin'} size="large" onClick={() => session.choose('signin')}>
          Sign In
        </Button>
      </fieldset>

      {mode === 'create' && (
        <TextField {...field('name')} label="Name" placeholder="Your name or church" autoComplete="organization" />
      )}
      <TextField
        {...field('email')}
        type="email"
        label="E-mail"
        placeholder="Email address"
        autoComplete="username"
        required
      />
      {setupToken && <h2 className={css.heading}>Choose Your New Password</h2>}
      <TextField
        {...field('password')}
        type="password"
        label={choosing ? 'Create password (8+ characters)' : 'Password'}
        autoComplete={choosing ? 'new-password' : 'current-password'}
        minLength={choosing ? 8 : 1}
        required
      />
      {choosing && (
        <>
          <p className={css.rule}>
            8-128 characters, with at least one uppercase letter, one number, and one special character.
          </p>
          <TextField
            {...field('confirmation')}
            type="password"
            label="Confirm password"
            autoComplete="new-password"
            minLength={8}
            required
          />
        </>
      )}
      <TextField
        {...field('deviceName')}
        label="Device name (optional)"
        placeholder="For example, Church booth PC"
        maxLength={80}
        autoComplete="off"
      />

      <div className={css.send}>
        <Button type="submit" tone="primary" size="large" disabled={busy}>
          {busy ? 'Checking...' : sendLabel(gate)}
        </Button>
        {!setupToken && (mode === 'signin' || gate.needsPassword) && (
          <Button tone="quiet" disabled={busy} onClick={() => void session.requestPasswordSetup()}>
            First Password / Forgot Password
          </Button>
        )}
      </div>
    </form>
  );
}

function sendLabel({ setupToken, mode }: GateState): string {
  if (setupToken) return 'Save Password & Sign In';
  return mode === 'create' ? 'Create Account' : 'Sign In';
}
