#property texture _MainTex white main
#include plain

#ifdef FRAGMENT
vec4 Fragment() { return texture(_MainTex, uv); }
#endif
