// Started by an AI agent, never by us. Standard output belongs to the protocol.
import { parseArgs } from 'node:util';
import { serveStdio } from '@modelcontextprotocol/server/stdio';
import { askHost } from './host.ts';
import { agentServer } from './tools.ts';

const { connection } = parseArgs({ options: { connection: { type: 'string' } } }).values;
if (connection === undefined) {
  console.error('Start this script by the MCP configuration that "AI Agent Control" copies.');
  process.exit(1);
}

serveStdio(() => agentServer((request) => askHost(connection, request)), { onerror: console.error });
