// The corners of a box around the viewer, behind everything.
#define PLACES_ITSELF
#ifdef VERTEX
vec3 Vertex() {
  vec3 place = ToWorld(cornerPlace);
  gl_Position = (toClip * vec4(place, 1.0)).xyww;
  gl_Position.z *= 0.999999;
  return place;
}
#endif
