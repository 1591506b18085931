import { DISPLAY_CHANNELS } from '../../../shared/contracts/page-window-channels.ts';
import { shownZoom } from '../../utils/zoom-range.ts';
import type { ChannelRules } from './channel-rule.ts';

/** The shell's own windows follow the page's zoom within the range that they can show. */
export function zoomRules(recordAppliedZoom: (factor: number) => void): ChannelRules {
  return {
    requests: {
      async [DISPLAY_CHANNELS.setZoomFactor]({ event }, run) {
        const answer = await run();
        const zoom = shownZoom(event.sender.zoom());
        if (answer === true && zoom !== null) recordAppliedZoom(zoom);
        return answer;
      },
    },
  };
}
