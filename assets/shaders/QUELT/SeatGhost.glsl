#property color _BaseColor 1 1 1 0.5 main
#property state _ZWrite 0
#property state _ColorMask 15
#pass Main blend alpha
#queue 2999
#include plain

#ifdef FRAGMENT
vec4 Fragment() { return _BaseColor; }
#endif
