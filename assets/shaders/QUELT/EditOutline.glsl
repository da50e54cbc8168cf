// A line of even width around a thing: its own pixels are marked first, then it is drawn wider around them.
#property color _BaseColor 1 0.7 0.2 1 main
#property color _Color 1 1 1 1
#property float _OutlinePixels 3
#property state _ZTest 8
#pass Mask colors 0 write off faces both stencil mark
#pass Outline blend alpha write off faces both stencil outside
#queue 3100
#define PLACES_ITSELF

#ifdef VERTEX
vec3 Vertex() {
  vec3 place = ToWorld(cornerPlace);
  gl_Position = toClip * vec4(place, 1.0);
#ifdef PASS_Outline
  vec4 ahead = toClip * vec4(place + NormalToWorld(cornerNormal) * 0.001, 1.0);
  vec2 way = (ahead.xy / ahead.w - gl_Position.xy / gl_Position.w) * picture.xy;
  if (dot(way, way) > 1e-12) gl_Position.xy += normalize(way) * 2.0 * _OutlinePixels * picture.zw * gl_Position.w;
  // Where other things may hide it, it lies a little before its own: the floor below a shoe doesn't cut it.
  const float Before = 0.1;  // metres
  vec4 nearer = toClip * vec4(place - vec3(toClip[0].w, toClip[1].w, toClip[2].w) * Before, 1.0);
  if (nearer.w > Before) gl_Position.z = nearer.z / nearer.w * gl_Position.w;
#endif
  return place;
}
#endif

#ifdef FRAGMENT
vec4 Fragment() { return _BaseColor; }
#endif
