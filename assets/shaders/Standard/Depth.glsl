// What throws a shadow and has no holes.
#pass Main faces both
#ifdef VERTEX
void Vertex() { gl_Position = toClip * vec4(ToWorld(cornerPlace), 1.0); }
#endif
#ifdef FRAGMENT
vec4 Fragment() { return vec4(1.0); }
#endif
