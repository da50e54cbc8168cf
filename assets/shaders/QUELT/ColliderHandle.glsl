// Flat and always to be seen, whatever stands before it.
#property color _BaseColor 1 1 1 1 main
#pass Main blend alpha depth off write off faces both
#queue 3100
#include plain

#ifdef FRAGMENT
vec4 Fragment() { return _BaseColor; }
#endif
