#pragma once
#include <array>
#include <iosfwd>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/words/Dates.h"

namespace Quelt::HeadsetHub {

// Draws the pages of a report. Places are in points from the lower left corner.
class ReportPaper {
 public:
  virtual void NewPage(float width, float height) = 0;
  virtual void Text(float x, float y, float size, bool bold, const std::string& text) = 0;
  virtual void Rule(float fromX, float toX, float y) = 0;

 protected:
  ~ReportPaper() = default;
};

// Reports on each headset of a group while a trainer led it: how long it was connected and worn, its battery, and what
// it showed. Feed it with samples in the order of time. Intervals that are still open count once it has ended, so write
// a copy that has.
class SessionReport {
 public:
  using Row = std::array<std::string, 9>;
  static constexpr std::array<std::string_view, 9> Columns{"Headset",       "Model",       "Connected",          "Worn",
                                                           "Battery start", "Battery end", "Low battery alerts", "Apps",
                                                           "QUELT scenes"};
  static constexpr size_t MostNames = 50;  // of apps, and of scenes

  struct Headset {
    std::string Id, Name, Model;
    Moment::duration Connected{}, Worn{};
    int BatteryStart = -1, BatteryEnd = -1, LowBatteryAlerts = 0;  // percent
    std::vector<std::string> People, Apps, Scenes;
    std::optional<Moment> ConnectedSince, WornSince;
  };
  struct Sample {
    std::string Id, Name, Person;  // who is signed in there
    std::optional<std::string> Model;
    bool Connected = false, Worn = false;
    int Battery = -1;
    std::string App, Scene;
  };

  explicit SessionReport(Moment now = Dates::Now()) : StartedUtc(now) {}
  Moment StartedUtc;
  std::optional<Moment> EndedUtc;
  std::string Trainer;
  std::string Language;  // in which dates are written, and tables: French programs expect semicolons between cells

  void Track(const Sample& sample, Moment now);
  void End(Moment now);
  const std::vector<Headset>& Headsets() const { return headsets_; }
  std::vector<Row> Rows() const;
  static std::string Duration(Moment::duration duration);  // 01:02:03

  void WriteCsv(std::ostream& output, std::span<const std::string_view> headers = Columns) const;
  static std::string Csv(std::string_view value);
  void Draw(ReportPaper& paper, const std::string& title, std::span<const std::string_view> headers = Columns) const;
  static std::string Fit(const std::string& text, float width);  // cut to what a column shows

 private:
  std::vector<Headset> headsets_;
};

}  // namespace Quelt::HeadsetHub
