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

#ifdef FRAGMENT
// A cloud is one soft body: where its round parts meet they melt into one, and below it is round but flat. Its light
// changes with the height alone, so that none of its parts shows.
const float CloudBelow = 2.4;  // times flatter
void CloudPart(vec2 p, vec3 disc, inout float thick) {
  vec2 at = (p - disc.xy) / disc.z;
  float left = max(1.0 - 0.75 * dot(at, at), 0.0);
  thick += left * left;
}
float CloudCover(float thick) { return 0.92 * smoothstep(0.04, 0.12, thick); }
#endif
