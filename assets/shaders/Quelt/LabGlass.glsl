// Thin glass: clear in the middle, bright where one looks along it, with a streak of light down its side.
#property color _Color 0.86 0.94 1 1 main
#pass Main blend alpha write off faces both
#queue 3000
VARYING vec3 normal;

#ifdef VERTEX
vec3 Vertex() {
  normal = NormalToWorld(cornerNormal);
  return ToWorld(cornerPlace);
}
#endif

#ifdef FRAGMENT
vec4 Fragment() {
  vec3 place = placed.xyz, view = normalize(eye.xyz - place), across = normalize(normal);
  float rim = 1.0 - abs(dot(across, view));
  vec3 right = normalize(vec3(view.z, 0.0, -view.x) + vec3(1e-5));
  float streak = 1.0 - smoothstep(0.04, 0.14, abs(dot(across, right) + 0.62));
  float alpha = _Color.a * clamp(0.07 + 0.62 * rim * rim * rim + 0.3 * streak, 0.0, 0.85);
  return vec4(ShowPlain(mix(_Color.rgb, vec3(1.0), max(streak, rim * 0.5)), place), alpha);
}
#endif
