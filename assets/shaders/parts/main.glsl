#ifdef VERTEX
void main() {
  instance = gl_InstanceID * INSTANCE_VECTORS;
  Vertex();
}
#endif
#ifdef FRAGMENT
OUTPUT vec4 shownColor;
void main() { shownColor = Fragment(); }
#endif
