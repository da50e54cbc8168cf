#pragma once

// A smooth curve through four neighbouring samples, read between the two in the middle.
inline float BetweenSamples(float a, float b, float c, float d, float share) {
  float slope = (c - a) * 0.5f, next = (d - b) * 0.5f;
  float curve = slope + next - 2 * (c - b);
  return b + share * (slope + share * ((c - b) - slope - curve + share * curve));
}
