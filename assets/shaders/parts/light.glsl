#ifdef LAMPS
// What a lamp sends to a place, and from where.
vec3 FromLamp(int which, vec3 place, out vec3 from) {
  vec4 lamp = lamps[which * 3], color = lamps[which * 3 + 1], cone = lamps[which * 3 + 2];
  vec3 way = lamp.xyz - place;
  float square = dot(way, way), reach = min(square * lamp.w * lamp.w, 1.0);
  from = way * inversesqrt(max(square, 1e-6));
  float end = 1.0 - reach * reach, fall = end * end / (1.0 + square * 4.0) * 5.0;
  if (color.w > 0.0) fall *= smoothstep(cone.w, color.w, dot(-from, cone.xyz));
  return color.rgb * fall;
}
#endif
// Matte light of all lamps, also for whoever computes it at the corners.
vec3 LampLight(vec3 place, vec3 normal) {
  vec3 light = vec3(0.0);
#ifdef LAMPS
  for (int i = 0; i < int(sunColor.w); ++i) {
    vec3 from, shine = FromLamp(i, place, from);
    light += shine * max(dot(normal, from), 0.0);
  }
#endif
  return light;
}

#ifdef FRAGMENT
uniform highp sampler2DShadow sunDepth;

#ifdef REFLECTING
uniform samplerCube reflection;
// What a probe has seen in a direction, rougher surfaces less sharply.
vec3 MirroredFrom(vec3 place, vec3 way, float rough) {
  if (probeLow.w > 0.0) {
    vec3 ends = max((probeLow.xyz - place) / way, (probeHigh.xyz - place) / way);
    way = place + way * max(min(ends.x, min(ends.y, ends.z)), 0.0) - probePlace.xyz;
  }
  return textureLod(reflection, way, sqrt(rough) * probeHigh.w).rgb * probePlace.w;
}
#endif

struct Surface {
  vec3 place, normal, color;  // linear colour
  float metallic, smoothness;
};

vec3 AmbientFrom(vec3 n) {
  return max(ambient[0].rgb + ambient[1].rgb * n.y + ambient[2].rgb * n.z + ambient[3].rgb * n.x +
             ambient[4].rgb * (n.x * n.y) + ambient[5].rgb * (n.y * n.z) + ambient[6].rgb * (n.z * n.z) +
             ambient[7].rgb * (n.x * n.z) + ambient[8].rgb * (n.x * n.x - n.y * n.y), 0.0);
}

// The share of the sun that arrives, from a point a little above the surface: sixteen texels around it, the nearer
// ones counting more, so that no steps are left. No branches: where some pixels take one, all pay for both.
float SunIn(vec3 at) {
#ifndef SHADED
  return 1.0;
#else
#ifdef QUICK
  float lit = texture(sunDepth, at) * 16.0;
#else
  vec2 texel = at.xy / curveEnd.y - 0.5, low = floor(texel), f = texel - low;
  vec4 x = vec4(1.0 - f.x, 2.0 - f.x, 1.0 + f.x, f.x), y = vec4(1.0 - f.y, 2.0 - f.y, 1.0 + f.y, f.y);
  vec2 first = low * curveEnd.y, next = first + 2.0 * curveEnd.y;
  float lit = dot(textureGather(sunDepth, first, at.z), vec4(x.x * y.y, x.y * y.y, x.y * y.x, x.x * y.x)) +
              dot(textureGather(sunDepth, vec2(next.x, first.y), at.z), vec4(x.z * y.y, x.w * y.y, x.w * y.x, x.z * y.x)) +
              dot(textureGather(sunDepth, vec2(first.x, next.y), at.z), vec4(x.x * y.w, x.y * y.w, x.y * y.z, x.x * y.z)) +
              dot(textureGather(sunDepth, next, at.z), vec4(x.z * y.w, x.w * y.w, x.w * y.z, x.z * y.z));
#endif
  vec3 inside = step(abs(at - 0.5), vec3(0.5));
  return 1.0 - sunDirection.w * inside.x * inside.y * inside.z * (1.0 - lit / 16.0);
#endif
}
float SunAt(vec3 place, vec3 normal) { return SunIn((toSun * vec4(place + normal * curveEnd.z, 1.0)).xyz); }

// What a surface gives back of light from one side: matte, and its gloss.
vec3 Reflected(vec3 light, vec3 from, vec3 normal, vec3 toEye, vec3 matte, vec3 gloss, float rough) {
  float facing = max(dot(normal, from), 0.0);
  vec3 between = normalize(from + toEye);
  float nh = max(dot(normal, between), 0.0), lh = max(dot(from, between), 0.0);
  float a = rough * rough, spread = nh * nh * (a * a - 1.0) + 1.00001;
  float shine = a * a / (spread * spread * max(lh * lh, 0.1) * (a * 4.0 + 2.0));
  return light * facing * (matte + gloss * min(shine, 60.0));
}

// What the lamps add, with gloss.
vec3 LampsOn(vec3 place, vec3 normal, vec3 toEye, vec3 matte, vec3 gloss, float rough) {
  vec3 light = vec3(0.0);
#ifdef LAMPS
  for (int i = 0; i < int(sunColor.w); ++i) {
    vec3 from, shine = FromLamp(i, place, from);
    light += Reflected(shine, from, normal, toEye, matte, gloss, rough);
  }
#endif
  return light;
}

vec3 Lit(Surface s) {
  vec3 toEye = eye.w > 0.0 ? normalize(eye.xyz - s.place) : -facing.xyz;
  vec3 matte = s.color * (1.0 - s.metallic), gloss = mix(vec3(0.04), s.color, s.metallic);
  float rough = max(1.0 - s.smoothness, 0.04);

  float side = max(dot(s.normal, toEye), 0.0);
  vec3 mirrored = reflect(-toEye, s.normal);
  // How much of its surroundings a surface mirrors, by roughness and angle.
  vec4 r = rough * vec4(-1.0, -0.0275, -0.572, 0.022) + vec4(1.0, 0.0425, 1.04, -0.04);
  float edge = min(r.x * r.x, exp2(-9.28 * side)) * r.x + r.y;
  vec2 factor = vec2(-1.04, 1.04) * edge + r.zw;
#ifdef REFLECTING
  vec3 around = MirroredFrom(s.place, mirrored, rough);
#else
  vec3 around = AmbientFrom(mirrored);
#endif
  vec3 light = AmbientFrom(s.normal) * matte + around * (gloss * factor.x + factor.y);

  vec3 sun = sunColor.rgb * SunAt(s.place, s.normal);
  light += Reflected(sun, sunDirection.xyz, s.normal, toEye, matte, gloss, rough);
  light += LampsOn(s.place, s.normal, toEye, matte, gloss, rough);
  return light;
}
// The same, as a mirror of some strength.
vec3 Lit(Surface s, float mirror) {
  vec3 light = Lit(s);
#ifdef REFLECTING
  if (mirror > 0.0) {
    vec3 toEye = eye.w > 0.0 ? normalize(eye.xyz - s.place) : -facing.xyz;
    light = mix(light, MirroredFrom(s.place, reflect(-toEye, s.normal), 1.0 - max(s.smoothness, mirror)), 0.9 * mirror);
  }
#endif
  return light;
}
#endif
