#pragma once
#include <memory>

#include "engine/render/Renderer.h"

// Sparks, smoke, rain: small pictures that are given off, fly and fade. Where each of them is works out the graphics
// card, from how it began. What nobody sees costs nothing.
//
// It gives them off upwards, as its node stands. Its material is one of `Surface`, or another of the shader
// "Sprites/Particles", which may have a picture.
class ParticleRenderer final : public Renderer {
 public:
  struct Between {  // each takes a value of its own
    float from = 1, to = 1;
  };
  struct Burst {
    float at;  // seconds after the start
    int count;
  };
  struct Look {
    float rate = 10;  // a second
    std::vector<Burst> bursts;
    float duration = 5;  // seconds: then it begins anew, or gives off no more
    bool loops = true;
    bool begun = false;  // from the first moment it looks as if it had played for long
    int most = 1000;     // at the same time

    // The area in which particles begin: on a disc, or only near its rim, or anywhere in a box.
    float radius = 0, thickness = 1;
    Vector3 box;
    float slant = 0;  // degrees from upwards at the rim, or by chance if there is none; 180: to all sides
    Between life, speed{0, 0}, size{0.1f, 0.1f};  // seconds, metres a second, metres across

    Vector3 force;     // metres a second, each second, in the world
    float drag = 0;    // the share of its speed that the air takes in a second
    float sway = 0;    // metres to and fro
    float spin = 0;    // turns a second, at most
    float length = 1;  // along its way, against its width

    Color first{1, 1, 1, 1}, other{1, 1, 1, 1};  // each has a colour between them
    std::vector<Color> hues;                     // or one of these
    Color late{1, 1, 1, 1};                      // what that is multiplied with in the end
    float grow = 1, grown = 1;                   // its size at first and at last, against its own
    float appears = 0.1f, goes = 0.5f;           // shares of its life
    float glow = 0;                              // 0: covers what is behind, 1: adds to it
    bool lit = false;                            // as bright as the place where it is
    bool inWorld = false;                        // those in the air stay behind when its node moves
  };

  ParticleRenderer() { shadows = Shadows::Off; }

  enum class Shape : uint8_t { Soft, Flake, Drop, Ring, Flame, Star };
  static Own<Material> Surface(Shape shape);  // shared

  const Look& look() const { return look_; }
  void SetLook(const Look& look);  // those in the air keep theirs, as far as each has its own

  bool playsOnStart = true;
  void Play();           // goes on if it plays already
  void Stop();           // gives off no more
  void Clear();          // and takes away those in the air
  void Emit(int count);  // besides, at once
  bool playing() const;  // gives some off, or will
  bool shows();          // or some are still in the air

  void OnEnable() override;
  void List(DrawList& list) override;

 protected:
  Bounds ComputeBounds() const override;

 private:
  struct Corner {  // three of them are one
    Vector3 place, way;
    std::array<uint8_t, 4> color;
    float born, life, size, chance;
  };
  struct Flight;
  Flight& Flying() const;
  void Advance(double now);
  void Bear(double born);
  void Upload();
  Bounds Reach() const;

  Look look_;
  Overrides values_;
  mutable Live<std::shared_ptr<Flight>> flight_;
};
