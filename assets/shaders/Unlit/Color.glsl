#property color _Color 1 1 1 1 main
#include plain

#ifdef FRAGMENT
vec4 Fragment() { return vec4(ShowPlain(_Color.rgb, placed.xyz), 1.0); }
#endif
