#include "transmit/setup.h"

#include "windows/resources.h"

namespace {

constexpr Text formats[] = {{53130, L"2018 图形格式"}, {264229, L"2013 图形格式"}, {26390, L"2010 图形格式"},
                            {26391, L"2007 图形格式"}, {26392, L"2004 图形格式"},  {26393, L"2000 图形格式"},
                            {53051, L"R14 图形格式"},  {0, L"For all programs"}};

}  // namespace

OdString formatName(int format) { return formats[std::clamp(format, 0, int(std::size(formats)) - 1)]; }

const KeptSetups<TransmittalSetup>& transmittalSetups() {
  static const KeptSetups<TransmittalSetup> setups(L"Etransmit", {TransmittalSetup()});
  return setups;
}

TransmittalSetup& currentTransmittalSetup() {
  static TransmittalSetup setup;
  return setup;
}
