import { Strokes } from '../../kit/Strokes';

const ring = (x: number, y: number, r: number) =>
  `M${x - r} ${y}a${r} ${r} 0 1 0 ${2 * r} 0a${r} ${r} 0 1 0 ${-2 * r} 0`;

const DOT = ring(12, 12, 1.5);
const OUTLINES: Readonly<Record<string, string>> = {
  home: 'M3 11l9-8l9 8M5.5 9.5V20.5h4.5v-6h4v6h4.5V9.5',
  fileText: 'M5.5 3H14l4.5 4.5V21h-13zM14 3v5h4.5M9 12.5h6M9 16.5h6',
  clipboardList: 'M9 4.5H5V21h14V4.5h-4M9 3h6v3.5H9zM8.5 11.5h.1M12 11.5h3.5M8.5 16h.1M12 16h3.5',
  pencil: 'M4 20l1-5L16 4l4 4L9 19zM13.5 6.5l4 4',
  checks: 'M2 13l4.5 4.5L16 7M12 16.5l1 1L22 7.5',
  chartBar: 'M3 21h18M6.5 17v-5M12 17V4M17.5 17V8.5',
  school: 'M2 9l10-4.5L22 9l-10 4.5zM6.5 11.5V17c3 2.5 8 2.5 11 0v-5.5M22 9v5.5',
  sitemap: 'M9 3h6v5H9zM3 16h6v5H3zM15 16h6v5h-6zM12 8v4M6 16v-4h12v4',
  users: `${ring(9, 8, 3.5)}M2.5 20.5c0-7.5 13-7.5 13 0M16 5c3.5 1 3.5 5.5 0 6.5M18 15c2.2.8 3.5 2.6 3.5 5.5`,
  settings: `${ring(12, 12, 6.5)}${ring(12, 12, 2)}M12 2.5v3M12 18.5v3M2.5 12h3M18.5 12h3M5.3 5.3l2 2M16.7 16.7l2 2M5.3 18.7l2-2M16.7 7.3l2-2`,
  database: 'M4.5 6a7.5 3 0 1 0 15 0a7.5 3 0 1 0-15 0v12a7.5 3 0 0 0 15 0V6M4.5 12a7.5 3 0 0 0 15 0',
  bank: 'M3 9l9-6l9 6zM3 21h18M6 13v4.5M12 13v4.5M18 13v4.5',
  shield: 'M12 3l7.5 3v6c0 4.5-3 7.5-7.5 9c-4.5-1.5-7.5-4.5-7.5-9V6z',
  logout: 'M13 7.5V4H4v16h9v-3.5M9.5 12H21M17.5 8.5L21 12l-3.5 3.5',
  dots: `${ring(5, 12, 0.8)}${ring(12, 12, 0.8)}${ring(19, 12, 0.8)}`,
  dot: DOT,
};

export const NavIcon = ({ name, color }: { name: string; color: string }) => (
  <Strokes path={OUTLINES[name] ?? DOT} color={color} size={20} />
);
