import { declare, implement } from './objects.ts';

const p = 'void *';

// What a plug-in offers

const factory = {
  getFactoryInfo: ['int', p],
  countClasses: ['int'],
  getClassInfo: ['int', 'int', p],
  createInstance: ['int', p, p, p],
} as const;
const factory2 = { ...factory, getClassInfo2: ['int', 'int', p] } as const;

export const Factory = declare('7A4D811C52114A1FAED9D2EE0B43BF9F', factory);
export const Factory2 = declare('0007B650F24B4C0BA464EDB9F00B2ABB', factory2);
export const Factory3 = declare('4555A2ABC1234E579B12291036878931', {
  ...factory2,
  getClassInfoUnicode: ['int', 'int', p],
  setHostContext: ['int', p],
});

const life = { initialize: ['int', p], terminate: ['int'] } as const;

export const Component = declare('E831FF31F2D54301928EBBEE25697802', {
  ...life,
  getControllerClassId: ['int', p],
  setIoMode: ['int', 'int'],
  getBusCount: ['int', 'int', 'int'],
  getBusInfo: ['int', 'int', 'int', 'int', p],
  getRoutingInfo: ['int', p, p],
  activateBus: ['int', 'int', 'int', 'int', 'uint8'],
  setActive: ['int', 'uint8'],
  setState: ['int', p],
  getState: ['int', p],
});

export const Processor = declare('42043F99B7DA453CA569E79D9AAEC33D', {
  setBusArrangements: ['int', p, 'int', p, 'int'],
  getBusArrangement: ['int', 'int', 'int', p],
  canProcessSampleSize: ['int', 'int'],
  getLatencySamples: ['uint'],
  setupProcessing: ['int', p],
  setProcessing: ['int', 'uint8'],
  process: ['int', p],
});

export const Controller = declare('DCD7BBE37742448DA874AACC979C759E', {
  ...life,
  setComponentState: ['int', p],
  setState: ['int', p],
  getState: ['int', p],
  getParameterCount: ['int'],
  getParameterInfo: ['int', 'int', p],
  getParamStringByValue: ['int', 'uint', 'double', p],
  getParamValueByString: ['int', 'uint', p, p],
  normalizedParamToPlain: ['double', 'uint', 'double'],
  plainParamToNormalized: ['double', 'uint', 'double'],
  getParamNormalized: ['double', 'uint'],
  setParamNormalized: ['int', 'uint', 'double'],
  setComponentHandler: ['int', p],
  createView: [p, 'str'],
});

export const ConnectionPoint = declare('70A4156F6E6E4026989148BFAA60D8D1', { connect: ['int', p] });

export const MidiMapping = declare('DF0FF9F749B74669B63AB7327ADBF5E5', {
  getMidiControllerAssignment: ['int', 'int', 'int16', 'int16', p],
});

export const View = declare('5BC32507D06049EAA6151B522B755B29', {
  isPlatformTypeSupported: ['int', 'str'],
  attached: ['int', 'int64', 'str'],
  removed: ['int'],
  onWheel: ['int', 'float'],
  onKeyDown: ['int', 'int16', 'int16', 'int16'],
  onKeyUp: ['int', 'int16', 'int16', 'int16'],
  getSize: ['int', p],
  onSize: ['int', p],
  onFocus: ['int', 'uint8'],
  setFrame: ['int', p],
});

export const ViewScale = declare('65ED96908AC445258AADEF7A72EA703F', { setContentScaleFactor: ['int', 'float'] });
export const EventHandler = declare('561E65C913A0496F813A2C35654D7983', { onFdIsSet: ['void', 'int'] });
export const TimerHandler = declare('10BDD94F41424774821FAD8FECA72CA9', { onTimer: ['void'] });

// What a host offers

export const HostApplication = implement('58E595CCDB2D49698B6AAF8C36A664E5', {
  getName: ['int', p],
  createInstance: ['int', p, p, p],
});

export const Message = implement('936F033BC6C047DBBB0882F813C1E613', {
  getMessageId: [p],
  setMessageId: ['void', 'str'],
  getAttributes: [p],
});

export const Attributes = implement('1E5F0AEBCC7F4533A254401138AD5EE4', {
  setInt: ['int', 'str', 'int64'],
  getInt: ['int', 'str', p],
  setFloat: ['int', 'str', 'double'],
  getFloat: ['int', 'str', p],
  setString: ['int', 'str', p],
  getString: ['int', 'str', p, 'uint'],
  setBinary: ['int', 'str', p, 'uint'],
  getBinary: ['int', 'str', p, p],
});

export const Stream = implement('C3BF6EA2309947529B6BF9901EE33E9B', {
  read: ['int', p, 'int', p],
  write: ['int', p, 'int', p],
  seek: ['int', 'int64', 'int', p],
  tell: ['int', p],
});

export const ComponentHandler = implement('93A0BEA30BD045DB8E890B0CC1E46AC6', {
  beginEdit: ['int', 'uint'],
  performEdit: ['int', 'uint', 'double'],
  endEdit: ['int', 'uint'],
  restartComponent: ['int', 'int'],
});

export const Frame = implement('367FAF01AFA946938D4DA2A0ED0882A3', { resizeView: ['int', p, p] });

export const RunLoop = implement('18C3536697764F1A9C5B83857A871389', {
  registerEventHandler: ['int', p, 'int'],
  unregisterEventHandler: ['int', p],
  registerTimer: ['int', p, 'int64'],
  unregisterTimer: ['int', p],
});

export const ParameterChanges = implement('A47796630BB64A56B44384A8466FEB9D', {
  getParameterCount: ['int'],
  getParameterData: [p, 'int'],
  addParameterData: [p, p, p],
});

export const ValueQueue = implement('01263A18ED074F6F98C9D3564686F9BA', {
  getParameterId: ['uint'],
  getPointCount: ['int'],
  getPoint: ['int', 'int', p, p],
  addPoint: ['int', 'int', 'double', p],
});

export const EventList = implement('3A2C4214346349FEB2C4F397B9695A44', {
  getEventCount: ['int'],
  getEvent: ['int', 'int', p],
  addEvent: ['int', p],
});
