declare module '@tuyapi/stub' {
  export default class TuyaStub {
    constructor(options: { id: string; key: string; ip: string; state: object });
    startServer(at: { port: number; host: string }): void;
    startUDPBroadcast(options: { interval: number }): void;
  }
}
