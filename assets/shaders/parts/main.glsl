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
#ifdef TOPPED
uniform vec4 glass;  // how much is seen of it below and at its top, and the heights between which that changes
#endif
void main() {
  instance = int(placed.w + 0.5);
  shownColor = Fragment();
#ifdef TOPPED
  shownColor.a = mix(glass.x, glass.y, smoothstep(glass.z, glass.w, placed.y));
#endif
}
#endif
