// What canvases are made of: letters, pictures and shapes. The result is multiplied by its alpha. Most of what
// rests needs little of it, which matters where there is no graphics processor:
//   LIGHT     letters and shapes that lie on whole pixels
//   PICTURES  pictures without masks
uniform mat4 toClip;
uniform sampler2D letters, coloredLetters, picture, maskPicture;
uniform float multiplied;  // 1 for pictures whose colours already are

const int MostMasks = 4;
uniform int masks;
uniform vec4 maskRows[MostMasks * 2];   // from pixels of the canvas to pixels from the middle of the mask
uniform vec4 maskShapes[MostMasks];     // half its size, its radius, how soft its edge is
uniform vec4 maskPart;                  // of its picture, if the last one has one

VARYING vec2 part;
VARYING vec4 tint;
VARYING vec2 seen;
flat VARYING vec4 form;
flat VARYING vec4 kind;

#ifdef VERTEX
layout(location = 0) in vec3 place;
layout(location = 4) in vec2 partOf;
layout(location = 3) in vec4 color;
layout(location = 5) in vec4 kindOf;
layout(location = 8) in vec4 formOf;
void main() {
  part = partOf, tint = color, kind = kindOf, form = formOf, seen = place.xy;
  gl_Position = toClip * vec4(place, 1.0);
}
#endif

#ifdef FRAGMENT
OUTPUT vec4 result;

// How far a point lies outside a rectangle with round corners.
float Outside(vec2 at, vec2 half_, float radius) {
  vec2 beyond = abs(at) - half_ + radius;
  return length(max(beyond, 0.0)) + min(max(beyond.x, beyond.y), 0.0) - radius;
}

// What a letter or picture may take of its texture, also where its edge runs through a pixel whose middle lies outside.
// (Reading at the covered part of a pixel instead would blur every quad along its diagonal.)
vec2 Within() { return clamp(part, form.xy, form.zw); }

// The size of a pixel of the screen, measured in what `at` counts.
float Pixel(vec2 at) { return max(0.5 * (length(dFdx(at)) + length(dFdy(at))), 1e-6); }

// Letters that are seen from afar or from the side: the mean of all texels under the pixel.
float LetterAt(vec2 at, vec2 right, vec2 up) {
  vec2 scale = 1.0 / vec2(textureSize(letters, 0));
  int across = clamp(int(ceil(length(right) - 0.3)), 1, 4), along = clamp(int(ceil(length(up) - 0.3)), 1, 4);
  float sum = 0.0;
  for (int y = 0; y < along; ++y) {
    for (int x = 0; x < across; ++x) {
      vec2 from = (vec2(x, y) + 0.5) / vec2(across, along) - 0.5;
      sum += textureLod(letters, (at + right * from.x + up * from.y) * scale, 0.0).r;
    }
  }
  return sum / float(across * along);
}

float ShadowAt(vec2 at) {
  vec2 inner = vec2(max(form.z, 1.0) + 1.0);
  vec2 from = max(abs(at) - max(form.xy - inner, 0.0), 0.0);
  vec2 beyond = from - (inner - form.z);
  float away = length(max(beyond, 0.0)) + min(max(beyond.x, beyond.y), 0.0) - form.z;
  vec2 share = from / inner;
  float spread = mix(form.w, at.y > 0.0 ? kind.y : kind.z, clamp(share.y / max(share.x + share.y, 0.001), 0.0, 1.0));
  float left = clamp(1.0 - max(away, 0.0) / max(spread, 0.001), 0.0, 1.0);
  return left * left * (3.0 - 2.0 * left);
}

#ifdef LIGHT
void main() {
  float letter = texture(letters, Within() / vec2(textureSize(letters, 0))).r;
  float away = Outside(part, form.xy, form.z);
  float shape = clamp(0.5 - away, 0.0, 1.0) - clamp(0.5 - away - form.w, 0.0, 1.0);
  float cover = tint.a * (kind.x < 0.5 ? letter : shape);
  result = vec4(tint.rgb * cover, cover);
}
#elif defined(PICTURES)
void main() {
  vec4 texel = texture(picture, Within());
  result = vec4(texel.rgb * tint.rgb * mix(texel.a, 1.0, multiplied), texel.a) * tint.a;
}
#else
void main() {
  int what = int(kind.x + 0.5);
  // Before the branches: the device compares neighbouring pixels for these.
  vec2 right = dFdx(part), up = dFdy(part);
  float pixel = max(0.5 * (length(right) + length(up)), 1e-6);
  vec4 color = vec4(tint.rgb, 1.0);
  float cover = tint.a;
  if (what == 0) {
    cover *= LetterAt(Within(), right, up);
  } else if (what == 1) {
    vec4 texel = texture(picture, Within());
    color = vec4(texel.rgb * tint.rgb * mix(texel.a, 1.0, multiplied), texel.a);
  } else if (what == 3) {
    float away = Outside(part, form.xy, form.z) / pixel;
    cover *= clamp(0.5 - away, 0.0, 1.0) - clamp(0.5 - away - form.w / pixel, 0.0, 1.0);
  } else if (what == 4) {
    cover *= ShadowAt(part);
  } else if (what == 5) {
    float left = clamp(1.0 - length(part / form.xy), 0.0, 1.0);
    left = left * left * (3.0 - 2.0 * left);
    cover *= left * left;
  }
  if (what == 6) color = texture(coloredLetters, Within() / vec2(textureSize(coloredLetters, 0)));
  for (int i = 0; i < masks; ++i) {
    vec2 at = vec2(dot(maskRows[i * 2].xyz, vec3(seen, 1.0)), dot(maskRows[i * 2 + 1].xyz, vec3(seen, 1.0)));
    vec4 mask = maskShapes[i];
    float edge = max(mask.w, Pixel(at));
    cover *= clamp(0.5 - (Outside(at, mask.xy, mask.z) + 0.5 * mask.w) / edge, 0.0, 1.0);
    if (i == masks - 1 && maskPart.z > 0.0) {
      cover *= texture(maskPicture, maskPart.xy + maskPart.zw * (at / mask.xy * 0.5 + 0.5)).a;
    }
  }
  result = color * cover;
  if (what == 4 || what == 5 || what == 7) {  // long soft edges would show steps
    float noise = fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715))));
    result += (noise - 0.5) / 255.0 * step(0.002, result.a);
  }
}
#endif
#endif
