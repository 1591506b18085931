import type { ChannelRules } from './channel-rule.ts';

/** The shell's own windows follow the page's zoom within the range that they can show. */
export function zoomRules(recordAppliedZoom: (factor: number) => void): ChannelRules {
  return {
    requests: {
      async 'display:set-zoom-factor'({ event }, run) {
        const answer = await run();
        if (answer === true) recordAppliedZoom(Math.min(1.5, Math.max(0.25, event.sender.zoom())));
        return answer;
      },
    },
  };
}
