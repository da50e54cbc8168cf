#include "headsets/trainer/SessionReport.h"

#include <algorithm>
#include <ostream>

#include "base/Numbers.h"
#include "base/Text.h"

namespace Quelt::HeadsetHub {

namespace {

constexpr int LowBattery = 20;  // percent
constexpr float PageWidth = 842, PageHeight = 595, Left = 36, Right = 806, RowHeight = 18, LowestRow = 54;
constexpr std::array<float, 9> Widths{120, 70, 62, 62, 62, 62, 66, 160, 106};

void Follow(bool holds, std::optional<Moment>& since, Moment::duration& total, Moment now) {
  if (holds && !since) since = now;
  if (!holds && since) total += now - *std::exchange(since, std::nullopt);
}

void AddName(std::vector<std::string>& names, const std::string& name) {
  if (Text::IsBlank(name) || names.size() >= SessionReport::MostNames || std::ranges::count(names, name)) return;
  names.push_back(name);
}

std::string Percent(int battery) { return battery < 0 ? "" : std::to_string(battery) + "%"; }

}  // namespace

void SessionReport::Track(const Sample& sample, Moment now) {
  if (EndedUtc || sample.Id.empty()) return;
  auto found = std::ranges::find(headsets_, sample.Id, &Headset::Id);
  if (found == headsets_.end()) found = headsets_.insert(found, Headset{.Id = sample.Id, .Name = sample.Id});
  Headset& headset = *found;
  if (!sample.Name.empty()) headset.Name = sample.Name;
  if (sample.Model) headset.Model = *sample.Model;
  Follow(sample.Connected, headset.ConnectedSince, headset.Connected, now);
  Follow(sample.Connected && sample.Worn, headset.WornSince, headset.Worn, now);
  if (sample.Battery >= 0) {
    if (headset.BatteryStart < 0) headset.BatteryStart = sample.Battery;
    if (sample.Battery < LowBattery && headset.BatteryEnd >= LowBattery) ++headset.LowBatteryAlerts;
    headset.BatteryEnd = sample.Battery;
  }
  AddName(headset.People, sample.Person);
  AddName(headset.Apps, sample.App);
  AddName(headset.Scenes, sample.Scene);
}

void SessionReport::End(Moment now) {
  if (EndedUtc) return;
  for (Headset& headset : headsets_) {
    Follow(false, headset.ConnectedSince, headset.Connected, now);
    Follow(false, headset.WornSince, headset.Worn, now);
  }
  EndedUtc = now;
}

std::vector<SessionReport::Row> SessionReport::Rows() const {
  std::vector<Row> rows;
  for (const Headset& one : headsets_) {
    const std::string who = one.People.empty() ? one.Name : Text::Join(one.People, ", ") + " (" + one.Name + ")";
    rows.push_back({who, one.Model, Duration(one.Connected), Duration(one.Worn), Percent(one.BatteryStart),
                    Percent(one.BatteryEnd), std::to_string(one.LowBatteryAlerts), Text::Join(one.Apps, ", "),
                    Text::Join(one.Scenes, ", ")});
  }
  return rows;
}

std::string SessionReport::Duration(Moment::duration duration) {
  const int64_t seconds = std::chrono::duration_cast<std::chrono::seconds>(duration).count();
  return Numbers::Fill("{0:00}:{1:00}:{2:00}", {seconds / 3600, seconds / 60 % 60, seconds % 60});
}

// ---- as a table for other programs

std::string SessionReport::Csv(std::string_view value) {
  // Spreadsheets would run a name that begins like a formula.
  const bool risky = !value.empty() && std::string_view("=+-@\t\r").find(value[0]) != std::string_view::npos;
  return (risky ? "\"'" : "\"") + Text::Replace(value, "\"", "\"\"") + "\"";
}

void SessionReport::WriteCsv(std::ostream& output, std::span<const std::string_view> headers) const {
  const auto write = [&](const auto& cells) {
    std::vector<std::string> quoted;
    for (const auto& cell : cells) quoted.push_back(Csv(cell));
    output << Text::Join(quoted, Language == "fr" ? ";" : ",") << '\n';
  };
  output << "\uFEFF";
  write(headers);
  for (const Row& row : Rows()) write(row);
  output.flush();
}

// ---- on paper

std::string SessionReport::Fit(const std::string& text, float width) {
  const size_t most = std::max<size_t>(3, static_cast<size_t>(width / 4.4f));
  return Text::Length(text) > most ? Text::Cut(text, most - 3) + "..." : text;
}

void SessionReport::Draw(ReportPaper& paper, const std::string& title,
                         std::span<const std::string_view> headers) const {
  float y = 0;
  const auto row = [&](const auto& cells, bool bold) {
    paper.Rule(Left, Right, y - 5);
    float x = Left;
    for (size_t i = 0; i < std::min(std::size(cells), Widths.size()); x += Widths[i++]) {
      paper.Text(x + 2, y, 8, bold, Fit(std::string(cells[i]), Widths[i]));
    }
    y -= RowHeight;
  };
  const auto page = [&] {
    paper.NewPage(PageWidth, PageHeight);
    paper.Text(Left, 545, 16, true, title);
    const std::string ended = EndedUtc ? Dates::ShortLocal(*EndedUtc, Language) : "";
    paper.Text(Left, 529, 9, false, Dates::ShortLocal(StartedUtc, Language) + " - " + ended + "   " + Trainer);
    y = 507;
    row(headers, true);
  };
  page();
  for (const Row& cells : Rows()) {
    if (y < LowestRow) page();
    row(cells, false);
  }
}

}  // namespace Quelt::HeadsetHub
