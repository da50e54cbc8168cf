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
void main() {
  instance = int(placed.w + 0.5);
  shownColor = Fragment();
}
#endif
