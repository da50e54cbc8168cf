/*
 * Turns a cube of light into a small grid of linear light values by direction. Read has the
 * graphics device draw the cube into a map of 33 by 16 pixels, fetches that later, and Decode
 * unpacks it for the caller.
 */
#include "app/space/surroundings/QueltProbeLight.h"

#include "engine/device/Device.h"
#include "engine/render/Blit.h"

namespace {

constexpr int Width = QueltProbeLight::Columns + 1;  // the last one tells the rows apart
constexpr float Range = 8;

QueltProbeLight::Around Decode(const Pixels& pixels) {
  constexpr int Rows = QueltProbeLight::Rows, Columns = QueltProbeLight::Columns;
  QueltProbeLight::Around around;
  // Images may arrive with either end first. The extra column is darker in red at the top, so its
  // two ends tell which.
  const bool fromAbove = pixels.At(Columns, 0)[0] <= pixels.At(Columns, Rows - 1)[0];
  for (int row = 0; row < Rows; ++row) {
    for (int column = 0; column < Columns; ++column) {
      const uint8_t* pixel = pixels.At(column, fromAbove ? row : Rows - 1 - row);
      // Alpha scales the colour: red 255 with alpha 51 gives 8 * 51 / 255 = 1.6.
      const float by = Range * static_cast<float>(pixel[3]) / (255.0f * 255.0f);
      around.light[static_cast<size_t>(row * Columns + column)] =
          Vector3{static_cast<float>(pixel[0]), static_cast<float>(pixel[1]), static_cast<float>(pixel[2])} * by;
    }
  }
  return around;
}

}  // namespace

Vector3 QueltProbeLight::Around::Way(int row, int column) {
  const float high = (static_cast<float>(row) + 0.5f) / Rows * Pi,
              around = (static_cast<float>(column) + 0.5f) / Columns * 2 * Pi;
  return {std::sin(high) * std::cos(around), std::cos(high), std::sin(high) * std::sin(around)};
}

float QueltProbeLight::Around::Share(int row) {
  // Rows near the poles cover less, hence the sine.
  return std::sin((static_cast<float>(row) + 0.5f) / Rows * Pi) * (Pi / Rows) * (2 * Pi / Columns);
}

void QueltProbeLight::Read(Texture* cube, Action<const Around*> done) {
  static const Own<Material> reader = Material::Of("Hidden/QUELT/ProbeLight");
  if (!cube || !reader) return done(nullptr);
  constexpr float SmallFaces = 4;  // their size as a power of two: enough for soft light
  reader->Set("_Cube", Own<Texture>(cube));
  // A cube 256 wide gives 8 - 4 = level 4, with faces of 16 pixels.
  reader->Set("_Lod", std::max(0.0f, std::log2(static_cast<float>(std::max(1, cube->width()))) - SmallFaces));
  reader->Set("_Range", Range);
  TargetOptions options;
  options.smooth = options.depth = false;
  const Own<RenderTarget> map = TemporaryTarget(Width, Rows, options);
  Blit(cube, *map, reader.Get());
  // Holding map keeps it alive until the answer. The result is a local, so done must copy what it
  // wants to keep.
  Device::ReadLater(*map, Action<Pixels&, bool>([done, map](Pixels& pixels, bool whole) {
    if (!whole) return done(nullptr);
    const Around around = Decode(pixels);
    done(&around);
  }));
}
