#pragma once
#include <string>
#include <vector>

#include "base/data/Json.h"

namespace Quelt::Interactables {

// The contents of a vessel: liquids with what is dissolved in them, solids, gas that was led in, and how warm it all
// is. Times are by the clock of the lab.
class LabMix {
 public:
  static constexpr float Room = 20;           // °C
  static constexpr double SettleSeconds = 6;  // until a solid lies on the ground
  static constexpr double MlPerDrop = 0.05;
  // What people pour comes in whole drops: only then can as much base as acid ever be in a glass.
  static double WholeDrops(double ml) { return std::floor(ml / MlPerDrop + 1e-6) * MlPerDrop; }

  // One of the liquids. A reaction changes what is dissolved and leaves the liquid; boiling does the opposite. What a
  // reaction has made has no liquid of its own.
  struct Part {
    double ml = 0, mmol = 0;
  };
  struct Solid {
    std::string colour;
    double ml = 0, born = 0;  // born: when it formed, or was stirred up last
    double Settled(double now) const { return std::clamp((now - born) / SettleSeconds, 0.0, 1.0); }  // its share
  };

  ByName<Part> parts;
  std::vector<Solid> solids;
  ByName<double> gas;    // mmol
  float temp = Room;     // °C
  double fizzUntil = 0;  // 0: it never has
  float fizz = 0;        // how strongly, 0 to 1
  bool foam = false;
  bool cracked = false;     // the vessel has
  ByName<double> released;  // gas that came off in reactions and has not been led anywhere; never stored

  double Volume() const;  // mL of liquid
  double SolidMl() const;
  double SolidMl(std::string_view colour) const;  // of one sort
  bool Empty() const;
  double Remaining(std::string_view id) const;  // the share of it that has not reacted, 0 to 1
  double Amount(std::string_view id) const;     // mL of the liquid as it comes in its bottle, of what has not reacted
  double Strength(std::string_view id) const;   // 1: the mix has as much of it in each mL as the pure liquid
  bool Contains(std::string_view id) const;     // also a gas
  // What one would say is in it, in mL; together its volume. What reactions have made lies in the liquid that they
  // used.
  ByName<double> Liquids() const;

  void Add(std::string_view id, double ml);  // from its bottle, at room temperature
  LabMix Take(double ml, double now);        // pours it out
  void Merge(const LabMix& other);
  void Evaporate(double ml);
  void AddSolid(const std::string& colour, double ml, double now);
  void Dissolve(std::string_view colour, double ml);
  void Clear();  // a crack stays

  Json ToJson() const;
  static LabMix FromJson(const Json& json);  // anything else than a mix is an empty one
  static void ShiftTimes(Json& stored, double by);
};

}  // namespace Quelt::Interactables
