// The vertex part answers the place in the world; one that also says where that is seen defines PLACES_ITSELF.
#ifdef VERTEX
void main() {
  instance = gl_InstanceID * INSTANCE_VECTORS;
  placed = vec4(Vertex(), float(instance));
#ifndef PLACES_ITSELF
  gl_Position = toClip * vec4(placed.xyz, 1.0);
#endif
}
#endif
#ifdef FRAGMENT
OUTPUT vec4 shownColor;
#ifdef CLEAR_VIEW
// What stands nearer than the subject of the camera thins out. Low things beside it, such as tables, hide nothing.
float SeenInTheWay() {
  vec3 way = placed.xyz - eye.xyz, goal = subject.xyz - eye.xyz;
  float away = length(way), far = length(goal), high = placed.y - subject.w;
  float hides = max(smoothstep(-0.6, -0.3, way.y / away), smoothstep(0.7, 1.0, high));
  hides = max(hides, smoothstep(0.88, 0.96, dot(way, goal) / (away * far)));
  return high > 0.0 ? 5.0 * away / (far * mix(0.5, 0.9, hides)) - 4.0 : 1.0;
}
#endif
void main() {
#ifdef CLEAR_VIEW
  ThinTo(SeenInTheWay());
#endif
  instance = int(placed.w + 0.5);
  shownColor = Fragment();
}
#endif
