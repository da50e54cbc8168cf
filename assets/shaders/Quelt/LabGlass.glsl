// Thin glass: clear in the middle, bright where one looks along it, with a streak of light down its side. Corners with
// a colour are marks on it. All of it is worked out at the corners: there are many glasses, and they cover each other.
#property color _Color 0.86 0.94 1 1 main
#pass Main blend alpha write off faces front
#queue 3000
VARYING vec4 shown;

#ifdef VERTEX
vec3 Vertex() {
  vec3 place = ToWorld(cornerPlace), view = normalize(eye.xyz - place), across = normalize(NormalToWorld(cornerNormal));
  float rim = 1.0 - abs(dot(across, view));
  vec3 right = normalize(vec3(view.z, 0.0, -view.x) + vec3(1e-5));
  float streak = 1.0 - smoothstep(0.05, 0.26, abs(dot(across, right) + 0.62));
  shown.rgb = mix(_Color.rgb, vec3(1.0), max(streak, rim * 0.5));
  shown.a = _Color.a * clamp(0.08 + 0.7 * rim * rim * rim + 0.3 * streak, 0.0, 0.85);
  if (cornerColor.r < 0.5) shown = vec4(0.12, 0.2, 0.3, 0.85);
  return place;
}
#endif

#ifdef FRAGMENT
vec4 Fragment() { return vec4(ShowPlain(shown.rgb, placed.xyz), shown.a); }
#endif
