// The light around it: a ring on the ground (1), a column (2). It lies over what is behind it rather than
// adding to it, so that it stays as soft in a bright room as in a dark one.
#property color _Color 0.3 0.9 0.8 1 main
#property float _Shape 1
#property float _Fade 1
#pass Main blend alpha write off faces both
#queue 3000
#include plain

#ifdef FRAGMENT
vec4 Fragment() {
  vec2 from = uv * 2.0 - 1.0;
  float far = length(from), glow, pale;
  if (_Shape < 1.5) {
    float line = smoothstep(0.045, 0.0, abs(far - 0.86)), halo = smoothstep(0.2, 0.86, far) * smoothstep(1.0, 0.86, far);
    glow = 0.75 * line + 0.35 * halo * halo;
    pale = 0.45 + 0.5 * line;
  } else {
    float side = max(1.0 - abs(from.x), 0.0);
    glow = 0.55 * side * side * (3.0 - 2.0 * side) * pow(clamp(1.0 - uv.y, 0.0, 1.0), 1.6) * smoothstep(0.0, 0.1, uv.y);
    pale = 0.35;
  }
  vec3 hue = _Color.rgb / max(max(_Color.r, _Color.g), max(_Color.b, 0.001));
  return vec4(ShowPlain(mix(hue, vec3(1.0), pale), placed.xyz), min(_Color.a * _Fade * glow, 1.0));
}
#endif
