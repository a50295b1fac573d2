import { inject, Injectable } from '@angular/core';
import { isWanted, type Place, places } from '../core/places.ts';
import { closesWindow, isMac, isTypingIn, shortcutOf } from '../core/pressed-keys.ts';
import { Dialogs } from '../core/services/dialogs.ts';
import { Notices } from '../core/services/notices.ts';
import { Help } from './help.ts';
import { Navigation } from './navigation.ts';

/** Opens screens by keys, for as long as the frame is shown. */
@Injectable({ providedIn: 'root' })
export class ShortcutService {
  private readonly navigation = inject(Navigation);
  private readonly dialogs = inject(Dialogs);
  private readonly help = inject(Help);
  private readonly notices = inject(Notices);
  /** The key of a shortcut, for as long as it may be held down. */
  private held: string | null = null;

  press(event: KeyboardEvent): void {
    // A slip of the finger must not close the window over a half-written invoice.
    if (closesWindow(event)) event.preventDefault();
    // It writes nothing where it has led.
    if (!event.repeat) this.held = null;
    else if (event.code === this.held) event.preventDefault();
    // What is open in front has the keys to itself.
    if (event.defaultPrevented || event.repeat || this.dialogs.isInTheWay()) return;
    const isTyping = isTypingIn(event.target);
    const keys = event.key === '?' && !isTyping ? '?' : shortcutOf(event, isTyping, isMac);
    const action = keys && this.actionOf(keys);
    if (!action) return;
    event.preventDefault();
    this.held = event.code;
    action();
  }

  /** The keys go along: the menu does not hold them, nor a field of the list that is there already. */
  private async go(place: Place): Promise<void> {
    // What is typed from now on is for where it leads.
    this.dialogs.leaveScreen();
    const holder = document.activeElement as HTMLElement | null;
    if (!holder?.closest('main')) holder?.blur();
    const isThere = await this.navigation.go(place);
    if (isThere && document.activeElement === holder) holder?.blur();
  }

  private actionOf(keys: string): (() => void) | undefined {
    const help = this.help.offers.find((offer) => offer.keys === keys);
    if (help) return help.open;
    const place = places.find((candidate) => candidate.keys === keys);
    if (!place || !this.navigation.has(place.address)) return undefined;
    if (isWanted(place, this.navigation.settings())) return () => void this.go(place);
    return () => this.notices.warn('FEATURE_IS_OFF', true);
  }
}
