#property color _BaseColor 1 1 1 0.1 main
#property state _ZTest 4
#pass Main blend alpha write off faces both
#queue 3000
#include plain

#ifdef FRAGMENT
vec4 Fragment() { return _BaseColor; }
#endif
