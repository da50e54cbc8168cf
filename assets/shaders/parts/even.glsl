// The corners of lit surfaces that have one colour.
VARYING vec3 normal;

#ifdef VERTEX
vec3 Vertex() {
  normal = NormalToWorld(cornerNormal);
  return ToWorld(cornerPlace);
}
#endif
