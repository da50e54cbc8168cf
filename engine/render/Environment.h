#pragma once
#include "base/Event.h"
#include "engine/render/Material.h"

// Light that comes from everywhere, as nine values a colour: soft, but brighter from some sides. Linear.
struct Harmonics {
  std::array<Vector3, 9> c{};
  static Harmonics Even(const Color& color, float intensity = 1);
  void Add(Vector3 from, Vector3 light);  // as much light from one side
  Vector3 At(Vector3 normal) const;       // what a surface gets
  Harmonics operator*(float s) const;
  Harmonics operator+(const Harmonics& o) const;
};

// Soft light measured at points within a space; between them it is mixed.
struct LightGrid {
  Bounds area;
  std::vector<float> x, y, z;     // where the points lie
  std::vector<Harmonics> points;  // x fastest, then z, then y
  Harmonics At(Vector3 place) const;
};

// The surroundings of a scene, which light it. They start afresh with each run.
struct Environment {
  static Environment& Now();

  Harmonics ambient = Harmonics::Even({0.6f, 0.63f, 0.68f});
  std::vector<LightGrid> grids;  // above the ambient light, the first that holds a place
  Harmonics AmbientAt(Vector3 place) const;

  Own<Material> sky;  // none: the cameras' background

  bool fog = false;
  Color fogColor{0.7f, 0.8f, 0.9f};
  float fogDensity = 0.01f;  // exponential, squared

  // The sun throws shadows within this box. Empty: as far from the camera as the quality level says.
  Bounds shadowBox;

  // From light to the display. Bright parts keep some of their colour.
  struct Tone {
    bool on = true;
    float exposure = 1.08f, scale = 0.62f, byChannel = 0.65f;
    std::array<float, 5> curve{2.51f, 0.03f, 2.43f, 0.59f, 0.14f};
    Vector3 Shown(Vector3 light) const;  // both linear
    Vector3 Before(Color wanted) const;  // the light that is shown as this colour
  } tone;

  // Values that all shaders may read, `_QueltTonemap`; a shader names them with `#property global`.
  void SetGlobal(PropertyId id, Vector4 value);
  void SetGlobal(PropertyId id, float value) { SetGlobal(id, Vector4{value, 0, 0, 0}); }
  Vector4 Global(PropertyId id) const;

 private:
  std::vector<std::pair<PropertyId, Vector4>> globals_;
};
