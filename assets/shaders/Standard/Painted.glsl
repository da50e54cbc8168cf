// Surfaces that carry their colour and the soft light around them at their corners; only the sun is computed.
#property color _BaseColor 1 1 1 1 main
#property vector _GroundArea 0 0 1 1
#property float _Smoothness 0.15
#property float _Sheen 0.25
#property float _Wrap 0
#property float _Through 0
#property float _Glow 0
#property vector _GroundShare 1 1 1
#property texture _GroundLight white
#property texture _Lawn white
#property state _Cull 2
#keywords _GLOW
#include light

#if defined(HAS_Lawn) && defined(FRAGMENT)
// Its patches are far wider than its stripes, and lie askew: nobody sees that both repeat.
float Grass(vec2 at) {
  vec2 askew = vec2(0.8 * at.x + 0.6 * at.y, 0.8 * at.y - 0.6 * at.x);
  return 4.0 * texture(_Lawn, at / 4.0).r * texture(_Lawn, askew / 31.0).g;
}
#endif

#if defined(QUICK) && !defined(_GLOW)
// Everything but shadows and fog is computed at the corners, and gloss is left out. Those of floors and lawns lie too
// far apart for lamps: there, each point has its own lamplight.
centroid VARYING vec3 steady;  // light that shadows leave alone; on the ground, its colour
centroid VARYING vec3 sunny;
VARYING vec3 inShadowMap;
#ifdef LAMPS
VARYING vec3 level;  // the colour of what lies flat
#endif
#ifdef HAS_GroundLight
VARYING vec3 lamplight;  // on the ground, whose soft light is in a picture
#endif
#ifdef VERTEX
vec3 Vertex() {
  vec3 place = ToWorld(cornerPlace), n = normalize(NormalToWorld(cornerNormal));
  vec3 toEye = eye.w > 0.0 ? eye.xyz - place : -facing.xyz, color = ToLight(cornerColor.rgb * _BaseColor.rgb);
  if (dot(n, toEye) < 0.0) n = -n;
  float nl = dot(n, sunDirection.xyz);
  vec3 soft = cornerUv1.xyz;
#ifdef LAMPS
  level = n.y > 0.95 ? color : vec3(0.0);
  if (n.y <= 0.95) soft += LampLight(place, n);
#endif
#ifdef HAS_GroundLight
  steady = color;
  lamplight = color * soft;
#else
  steady = color * soft;
#endif
  sunny = color * sunColor.rgb * max(max((nl + _Wrap) / (1.0 + _Wrap), -_Through * nl), 0.0);
  inShadowMap = (toSun * vec4(place + (nl < 0.0 ? -n : n) * curveEnd.z, 1.0)).xyz;
  return place;
}
#endif
#ifdef FRAGMENT
vec4 Fragment() {
  vec3 light = steady;
#ifdef HAS_GroundLight
  light *= texture(_GroundLight, (placed.xz - _GroundArea.xy) * _GroundArea.zw).rgb;
  light = light * _GroundShare.rgb + lamplight;
#endif
#ifdef LAMPS
  if (level.g > 0.0) light += level * LampLight(placed.xyz, vec3(0.0, 1.0, 0.0));
#endif
  light += sunny * SunIn(inShadowMap);
#ifdef HAS_Lawn
  light *= Grass(placed.xz);
#endif
  return vec4(Show(light, placed.xyz), 1.0);
}
#endif

#else
// Edges are narrower than a pixel: beside them, these would run on into the dark.
centroid VARYING vec3 normal;
centroid VARYING vec3 tint;
centroid VARYING vec3 around;

#ifdef VERTEX
vec3 Vertex() {
  normal = NormalToWorld(cornerNormal);
  tint = cornerColor.rgb;
  around = cornerUv1.xyz;
  return ToWorld(cornerPlace);
}
#endif

#ifdef FRAGMENT
vec4 Fragment() {
  vec3 place = placed.xyz, color = ToLight(tint * _BaseColor.rgb);
#ifdef HAS_Lawn
  color *= Grass(place.xz);
#endif
#ifdef _GLOW
  return vec4(Show(color * _Glow, place), 1.0);
#else
  vec3 n = normalize(normal), soft = around;
  if (!gl_FrontFacing) n = -n;
#ifdef HAS_GroundLight
  soft = texture(_GroundLight, (place.xz - _GroundArea.xy) * _GroundArea.zw).rgb;
  soft = soft * _GroundShare.rgb + around;
#endif
  vec3 toEye = eye.w > 0.0 ? normalize(eye.xyz - place) : -facing.xyz, sun = sunDirection.xyz;
  float nl = dot(n, sun), side = max(dot(n, toEye), 0.0);
  float lit = max(max((nl + _Wrap) / (1.0 + _Wrap), -_Through * nl), 0.0);

  vec3 arriving = sunColor.rgb * SunAt(place, nl < 0.0 ? -n : n);
  float dull = 1.0 - _Smoothness, rough = dull * (0.55 + 0.45 * dull);  // what shines does so clearly
  vec4 r = rough * vec4(-1.0, -0.0275, -0.572, 0.022) + vec4(1.0, 0.0425, 1.04, -0.04);
  float edge = min(r.x * r.x, exp2(-9.28 * side)) * r.x + r.y;
  float mirrored = 0.04 * (-1.04 * edge + r.z) + 1.04 * edge + r.w;
  soft += LampLight(place, n);
  vec3 seen = soft;
#ifdef REFLECTING  // a little clearer and brighter than it would be, or nobody noticed
#ifdef HAS_GroundLight
  // A probe takes beams and furniture for pictures on the walls. A wide floor would show them far from where they
  // are, like stains: it gets their light only.
  float blur = 0.5;
#else
  float blur = 0.6 * rough;
#endif
  seen = 1.3 * MirroredFrom(place, reflect(-toEye, n), blur);
#endif
  vec3 light = soft * color + seen * (5.0 * _Sheen * mirrored);
  light += arriving * lit * color + Reflected(arriving, sun, n, toEye, vec3(0.0), vec3(0.04), rough);
  return vec4(Show(light, place), 1.0);
#endif
}
#endif
#endif
