// Whole drawings made by the drawing commands, read by a program that isn't ours.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "core/path.h"

TEST(SampleDrawings, AreSoundForAnIndependentReader) {
  std::string folder = std::filesystem::temp_directory_path() / "samples-XXXXXX";
  // The call replaces the X's within the string itself, so the folder has its real name from here
  // on.
  ASSERT_TRUE(mkdtemp(folder.data()));
  for (const std::string name : {"floor_plan", "machine_part"}) {
    const std::string script = folder + "/" + name + ".scr", drawing = folder + "/" + name + ".dxf";
    std::ifstream transcript("tests/draw/" + name + ".txt");
    std::ofstream answers(script);
    for (std::string line; std::getline(transcript, line);) {
      // An empty line is an answer too, a bare Enter. It is tested first because strchr also finds
      // the terminating zero and would drop it.
      if (line.empty() || !strchr("=>?", line[0])) answers << line << '\n';
    }
    // Closed so that the script is completely written before the program reads it.
    answers.close();
    const std::string program = programFolder() + "/tarn --profile " + folder + "/settings --script ";
    EXPECT_EQ(std::system((program + script + " --save " + drawing + " >/dev/null").c_str()), 0) << name;
    EXPECT_EQ(std::system(("tests/database/audit.py " + drawing).c_str()), 0) << name;
  }
  std::filesystem::remove_all(folder);
}
