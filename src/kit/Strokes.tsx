import { View } from 'react-native';
import Svg, { Path } from 'react-native-svg';

export interface StrokesProps {
  /** An SVG path in a 24 by 24 box. */
  path: string;
  color: string;
  size: number;
  strokeWidth?: number | undefined;
  roundJoins?: boolean | undefined;
}

/** A line drawing that screen readers pass over. */
export function Strokes({ path, color, size, strokeWidth = 2, roundJoins = true }: StrokesProps) {
  return (
    <View aria-hidden style={{ width: size, height: size, flexShrink: 0 }}>
      <Svg width={size} height={size} viewBox="0 0 24 24" fill="none">
        <Path
          d={path}
          stroke={color}
          strokeWidth={strokeWidth}
          strokeLinecap="round"
          strokeLinejoin={roundJoins ? 'round' : 'miter'}
        />
      </Svg>
    </View>
  );
}
