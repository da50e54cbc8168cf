// What throws a shadow and has no holes.
#pass Main faces both
#ifdef VERTEX
vec3 Vertex() { return ToWorld(cornerPlace); }
#endif
#ifdef FRAGMENT
vec4 Fragment() { return vec4(1.0); }
#endif
