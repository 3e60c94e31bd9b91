// Makes every command of the module known to the host, and takes the names away that the module's group gives up.
#pragma once

inline constexpr const wchar_t* commandGroup = L"TARN_COMMAND_GROUP";

// Needs the command manager.
void registerModuleCommands();
