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
  // Where one sees through, hardly more than the outline is left: a whole head would be a grey spot on what is behind.
  float seen = mix(glass.x, glass.y, smoothstep(glass.z, glass.w, placed.y));
#ifdef NORMAL
  float lost = 1.0 - seen / max(glass.x, 0.001);
  float edge = 1.0 - abs(dot(normalize(NORMAL), normalize(eye.xyz - placed.xyz)));
  seen = seen * (1.0 - 0.65 * lost) + 0.6 * lost * glass.x * smoothstep(0.5, 1.0, edge);
#endif
  shownColor.a = seen;
#endif
}
#endif
