#property color _BaseColor 1 1 1 1 main
#property color _Color 1 1 1 1
#pass Main blend alpha write off
#queue 3000
#include plain

#ifdef FRAGMENT
vec4 Fragment() { return _BaseColor * _Color; }
#endif
