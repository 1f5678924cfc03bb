import type { PreviewRequest } from '@bridge';
import type { Shell } from '@shell/api';
import type { ExternalService } from '../links';
import type { CreatePlayer } from '../player';
import { UIConsole } from './consoleController';
import type { Controller } from './controller';
import { UIPreview, UIPromly, UISettings, UIUpdate } from './controllers';
import { UIPlayer } from './playerController';
import type { RenderStore } from './renderStore';
import type { WindowsService } from './windowsService';

export interface UiServiceParts {
  shell: Shell;
  windows: WindowsService;
  external: ExternalService;
  createPlayer: CreatePlayer;
  renderStore: RenderStore;
}

/**
 * Opens the secondary windows and the player for every window, each through a controller. All but settings
 * and update belong to the signed-in user: they open only while that one is in, and close then. Settings may
 * help to reach the service, but wait for the independent password.
 */
export class UiService {
  private controllers_: Controller[] = [];
  private console_: UIConsole | undefined;
  private finishRender_: () => void = () => {};
  private readonly renderFinished_ = new Promise<void>((resolve) => {
    this.finishRender_ = resolve;
  });

  constructor(private readonly parts_: UiServiceParts) {
    parts_.renderStore.on('storeUpdated', () => {
      if (parts_.renderStore.isUserIn) return;
      for (const controller of this.controllers_) {
        const staysOpen =
          controller instanceof UIUpdate ||
          (controller instanceof UISettings && !parts_.renderStore.isLocked);
        if (!staysOpen) void controller.close();
      }
    });
  }

  console(): UIConsole {
    return (this.console_ ??= new UIConsole());
  }

  preview(request: PreviewRequest): UIPreview {
    const { windows, shell, external } = this.parts_;
    this.requireUser_();
    return this.add_(new UIPreview(windows, shell, external, request));
  }

  /** Stays known after its program has gone, since a later play starts the program again. */
  player(): UIPlayer {
    const { createPlayer, external, shell } = this.parts_;
    const start = () => {
      this.requireUser_();
      return createPlayer();
    };
    const player = new UIPlayer(start, external, shell.application);
    this.controllers_.push(player);
    return player;
  }

  settings(): UISettings {
    if (this.parts_.renderStore.isLocked) throw new Error('The user has not signed in');
    return this.add_(new UISettings(this.parts_.windows, this.parts_.shell));
  }

  promly(): UIPromly {
    this.requireUser_();
    return this.add_(new UIPromly(this.parts_.windows, this.parts_.shell, this.parts_.external));
  }

  update(): UIUpdate {
    return this.add_(new UIUpdate(this.parts_.windows, this.parts_.external));
  }

  /** Closes every controller, side by side. */
  async close(): Promise<void> {
    const controllers = this.controllers_;
    this.controllers_ = [];
    await Promise.all(controllers.map((controller) => controller.close()));
  }

  /** The main window has saved what must outlive it. */
  setRenderFinish(): void {
    this.finishRender_();
  }

  renderFini(): Promise<void> {
    return this.renderFinished_;
  }

  private requireUser_(): void {
    if (!this.parts_.renderStore.isUserIn) throw new Error('The user has not signed in');
  }

  private add_<Added extends Controller>(controller: Added): Added {
    this.controllers_.push(controller);
    controller.once('close', () => {
      this.controllers_ = this.controllers_.filter((other) => other !== controller);
    });
    return controller;
  }
}
