// A picture of the interface over the world. Its colours are multiplied by their alpha already.
#property color _Color 1 1 1 1 main
#property texture _MainTex white main
#pass Main blend multiplied depth off write off faces both
#queue 3500
#include plain

#ifdef FRAGMENT
vec4 Fragment() {
  vec4 color = vec4(_Color.rgb * tint.rgb, 1.0) * (_Color.a * tint.a);
#ifdef HAS_MainTex
  color *= texture(_MainTex, uv * _MainTex_ST.xy + _MainTex_ST.zw);
#endif
  return color;
}
#endif
