/*
 * Receives links of one scheme from the start arguments, from further starts and, on macOS, from
 * the `open-url` event, and brings them all to `dispatch`. There a link is checked, its query is
 * read, and the steps registered for its host name run one after another, each getting what the
 * one before handed on. A step ends the way by throwing, and `OP_RELAUNCH` makes the client start
 * again with the link in a start option. The next start finds that option in its arguments or gets
 * it through `registerApp`, and dispatches the link marked as relaunched.
 */
import type { Application } from '@shell/api';
import { addRelaunchOptions, logger, withoutSecrets } from '../common';
import { takeEarlyLink, takeEarlyStarts } from './earlyLink';
import { readParameters } from './linkParameters';
import { OP_CANCEL, OP_RELAUNCH, type ProtocolProcessor } from './protocolProcessor';

export const SCHEME_ZYVO = 'zyvo';
export const METHOD_DOWNLOAD = 'download';
export const METHOD_PLAYVIDEO = 'playVideo';

/** How the client starts again as another account. */
export interface ApplicationHooks {
  /** Answers false when the user stays with this account. The link is over then. */
  mayLeave?(): Promise<boolean>;
  /**
   * Called last, after the link has been stored for the next start.
   */
  relaunch(): void;
  /** Keeps arguments for the next start where the system passes none on. */
  addRelaunchOptions?(options: string[]): void;
  /** The kept arguments, which it then forgets. */
  getRelaunchOptions?(): Promise<string[] | undefined>;
}

type Surroundings = Pick<
  Application,
  'argv' | 'on' | 'setAsDefaultProtocolClient' | 'relaunch' | 'exit'
>;

/**
 * Written by `relaunch` and searched for by the next start, so both sides must use the same
 * prefix.
 */
const RELAUNCH_OPTION = '--external-link=';

/**
 * Takes the links of one scheme, wherever the system hands them over, and runs each through the
 * steps of its method.
 */
export class Client {
  /**
   * Holds the very arrays that were passed in, so adding or removing a step also changes the
   * caller's list.
   */
  private readonly _processors: Map<string, ProtocolProcessor[]>;
  /**
   * Unset until `registerApp`; until then `relaunch` restarts through the application itself.
   */
  private _master: ApplicationHooks | undefined;

  constructor(
    private readonly _scheme: string,
    processors: Record<string, ProtocolProcessor[]>,
    private readonly application_: Surroundings,
    platform: NodeJS.Platform = process.platform,
  ) {
    this._processors = new Map(Object.entries(processors));
    application_.setAsDefaultProtocolClient(_scheme);
    // A start link is dispatched at once, with the steps given to the constructor. Steps added
    // afterwards no longer reach it.
    this.takeStartArguments_(platform);
    if (platform === 'darwin') {
      application_.on('open-url', (event, link) => {
        event.preventDefault();
        void this.dispatch(link);
      });
    } else {
      // Taking the early starts also ends the early listener. As the new one is attached in the
      // same run, no start is lost or handled twice.
      for (const argv of takeEarlyStarts()) this.takeSecondStart_(argv);
      application_.on('second-instance', (argv) => this.takeSecondStart_(argv));
    }
  }

  /** Called when there is an application that can switch the account. */
  async registerApp(hooks: ApplicationHooks): Promise<void> {
    this._master = hooks;
    const options = (await hooks.getRelaunchOptions?.()) ?? [];
    if (options.length === 0) return;
    logger.info(`[client] process custom relaunch options: ${withoutSecrets(options)}`);
    this.dispatchRelaunched_(options);
  }

  /** Puts a step into the method's way, at its front unless told otherwise. */
  addProcessor(method: string, processor: ProtocolProcessor, position = 0): void {
    // With steps A and B, position 0 gives X, A, B and position 2 gives A, B, X. An unknown method
    // is ignored, so it must be registered first.
    this._processors.get(method)?.splice(position, 0, processor);
  }

  removeProcessor(method: string, position: number): void {
    this._processors.get(method)?.splice(position, 1);
  }

  currentProcessors(method: string): ProtocolProcessor[] {
    // A copy, so a step added or removed while a link is under way doesn't shift the loop in
    // `dispatch`.
    return [...(this._processors.get(method) ?? [])];
  }

  register(method: string, processors: ProtocolProcessor[]): void {
    this._processors.set(method, processors);
  }

  unregister(method: string): void {
    this._processors.delete(method);
  }

  async dispatch(link: string, isRelaunched = false): Promise<void> {
    logger.info(`[client] receive externalUrl ${withoutSecrets([link])}`);
    if (!URL.canParse(link)) {
      logger.error('[client] the link is no address');
      return;
    }
    const { protocol, hostname: method, searchParams } = new URL(link);
    if (protocol !== `${this._scheme}:`) {
      logger.error(`[client] unknown protocol: ${protocol}`);
      return;
    }
    const processors = this.currentProcessors(method);
    if (processors.length === 0) {
      logger.error(`[client] method: ${method} cannot be processed`);
      return;
    }
    try {
      // Inside the `try`, so that a refused parameter is logged like a failed step.
      let parameters = readParameters(searchParams);
      for (const processor of processors) {
        // A step that answers nothing leaves the parameters as they were for the next one.
        parameters = (await processor.process(parameters, isRelaunched)) ?? parameters;
      }
    } catch (error) {
      await this.onFailure_(error, link);
    }
  }

  /** Starts the client again, as the account that the user then chooses, with the link. */
  async relaunch(link: string): Promise<void> {
    const option = `${RELAUNCH_OPTION}${link}`;
    const [shown] = withoutSecrets([option]);
    if (!this._master) {
      // Drops the option of an earlier relaunch, so the next start finds just the new link.
      const others = this.argumentsOf_(this.application_.argv).filter(
        (argument) => !argument.includes(RELAUNCH_OPTION),
      );
      this.application_.relaunch({ args: [...others, option] });
      this.application_.exit(0);
      return;
    }
    // Asked before anything is stored: a refusal must not leave a link behind for some later
    // start.
    if (this._master.mayLeave && !(await this._master.mayLeave())) return;
    if (this._master.addRelaunchOptions) {
      this._master.addRelaunchOptions([option]);
      logger.info(`[client] add custom relaunch options: ${shown}`);
    } else {
      addRelaunchOptions(option, RELAUNCH_OPTION);
      logger.info(`[client] add relaunch options: ${shown}`);
    }
    this._master.relaunch();
  }

  private async onFailure_(error: unknown, link: string): Promise<void> {
    // The two signals are compared by identity, so steps must throw these very constants and not
    // wrap them.
    if (error === OP_RELAUNCH) {
      logger.info('[client] process relaunch');
      await this.relaunch(link);
    } else if (error === OP_CANCEL) {
      logger.info('[client] process cancel');
    } else {
      logger.error(`[client] process abort with error: ${String(error)}`);
    }
  }

  private takeStartArguments_(platform: NodeJS.Platform): void {
    const given = this.argumentsOf_(this.application_.argv);
    const relaunched = given.filter((argument) => argument.includes(RELAUNCH_OPTION));
    logger.info(
      `[client] process argv with relaunch options: ${withoutSecrets(relaunched).join()}`,
    );
    if (relaunched.length > 0) return this.dispatchRelaunched_(relaunched);
    const links = this.linksOf_(given);
    logger.info(`[client] process argv with system options: ${withoutSecrets(links).join()}`);
    // The last link among the arguments wins.
    const link = links.at(-1) ?? (platform === 'darwin' ? takeEarlyLink() : undefined);
    if (link) void this.dispatch(link);
  }

  private takeSecondStart_(argv: string[]): void {
    logger.info(`[client] second process argv: ${withoutSecrets(argv).join()}`);
    const links = this.linksOf_(this.argumentsOf_(argv));
    logger.info(`[client] second process argv 2 url ${withoutSecrets(links).join()}`);
    const link = links.at(-1);
    if (link) void this.dispatch(link);
  }

  private dispatchRelaunched_(options: string[]): void {
    const option = options.find((argument) => argument.includes(RELAUNCH_OPTION));
    if (!option) return;
    const link = option.slice(option.indexOf(RELAUNCH_OPTION) + RELAUNCH_OPTION.length);
    void this.dispatch(link, true);
  }

  private linksOf_(given: readonly string[]): string[] {
    // Only a rough choice by substring; `dispatch` parses the address and checks its protocol.
    return given.filter((argument) => argument.includes(`${this._scheme}://`));
  }

  /** An argument list begins with the program and its script. */
  private argumentsOf_(argv: readonly string[]): readonly string[] {
    return argv.slice(2);
  }
}
