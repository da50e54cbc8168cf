/*
 * Checks how a session report sums up samples over time and how it comes out as a CSV table and as
 * drawn pages. Samples go in through Track, each with a time of its own, and in the first test End
 * closes the sums before the table is written. A fake paper collects the drawn text page by page.
 */
#include <gtest/gtest.h>

#include <sstream>

#include "headsets/trainer/SessionReport.h"

using namespace Quelt::HeadsetHub;
using namespace std::chrono_literals;

namespace {

const Moment Ten = *Dates::Parse("2026-03-02T10:00:00Z");

struct Paper final : ReportPaper {
  std::vector<std::vector<std::string>> pages;
  void NewPage(float, float) override { pages.emplace_back(); }
  void Text(float x, float y, float, bool, const std::string& text) override {
    EXPECT_GT(y, 36);
    EXPECT_LT(x, 806);
    pages.back().push_back(text);
  }
  void Rule(float, float, float) override {}
};

}  // namespace

TEST(SessionReportTest, AddsUpWhatHappened) {
  SessionReport report(Ten);
  SessionReport::Sample ada{.Id = "visor.1", .Name = "Ada", .Model = "Model X", .Connected = true, .Worn = true};
  int minute = 0;
  // Two alerts come of this: 50 to 19 crosses the limit, 25 lifts it again, and the first 18
  // crosses anew, while the second 18 stays silent. The -1 is no reading, so the last charge stays
  // 18%.
  for (int battery : {50, 19, 25, 18, 18, -1}) {
    ada.Battery = battery;
    report.Track(ada, Ten + minute++ * 1min);
  }
  // Connected adds up 10:00 to 10:30 and 11:00 to 11:15, thus 45 minutes. Worn stays true during
  // the gap but counts only while connected, thus 30.
  ada.Connected = false;
  report.Track(ada, Ten + 30min);
  ada.Name = "";
  ada.Model.reset();
  ada.Connected = true;
  ada.Worn = false;
  ada.Scene = "=HYPERLINK(\"x\")";
  ada.App = " ";
  report.Track(ada, Ten + 60min);
  report.Track({.Id = "visor.2", .Person = "Hugo", .Worn = true, .Battery = 15}, Ten + 60min);
  report.Track({.Id = "", .Name = "nobody"}, Ten);
  report.End(Ten + 75min);
  report.End(Ten + 99min);
  report.Track(ada, Ten + 99min);
  std::ostringstream table;
  report.WriteCsv(table);
  EXPECT_EQ(table.str(),
            "\uFEFF\"Headset\",\"Model\",\"Connected\",\"Worn\",\"Battery start\",\"Battery end\",\"Low battery "
            "alerts\",\"Apps\",\"QUELT scenes\"\n"
            "\"Ada\",\"Model X\",\"00:45:00\",\"00:30:00\",\"50%\",\"18%\",\"2\",\"\",\"'=HYPERLINK(\"\"x\"\")\"\n"
            "\"Hugo (visor.2)\",\"\",\"00:00:00\",\"00:00:00\",\"15%\",\"15%\",\"0\",\"\",\"\"\n");
  EXPECT_EQ(SessionReport::Duration(27h + 3900ms), "27:00:03");
  report.Language = "fr";
  std::ostringstream french;
  report.WriteCsv(french, std::vector<std::string_view>{"Casque", "Modèle"});
  EXPECT_TRUE(french.str().starts_with("\uFEFF\"Casque\";\"Modèle\"\n\"Ada\";\"Model X\";"));
}

TEST(SessionReportTest, FillsPages) {
  SessionReport report(Ten);
  for (int i = 0; i < 60; ++i) {
    report.Track({.Id = "one", .App = "app " + std::to_string(i)}, Ten);
    if (i < 26) report.Track({.Id = "visor." + std::to_string(i), .Name = "سلمى"}, Ten);
  }
  EXPECT_EQ(report.Headsets()[0].Apps.size(), SessionReport::MostNames);
  Paper paper;
  report.Draw(paper, "Report");
  ASSERT_EQ(paper.pages.size(), 2u);
  // 27 headsets came in, "one" and visor.0 to visor.25, so 25 rows fit the first page and two go
  // over.
  EXPECT_EQ(paper.pages[1].size(), 2u + 9 + 2 * 9) << "title, times, the columns and two rows";
  EXPECT_EQ(paper.pages[1].back(), "");
  EXPECT_EQ(SessionReport::Fit("Low battery alerts", 66), "Low battery ...");
  EXPECT_EQ(SessionReport::Fit(std::string(40, 'a'), 62), std::string(11, 'a') + "...");
}
