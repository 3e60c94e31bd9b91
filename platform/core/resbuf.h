// Typed values for system variables, LISP arguments, data groups and selection filters. Lists are vectors and manage
// their own memory.
#pragma once
#include <concepts>
#include <cstdint>
#include <variant>
#include <vector>

#include "core/text.h"
#include "geometry/point.h"

// Handle of an entity or selection set on the command line; null if both words are 0.
struct ads_name {
  int64_t word[2] = {0, 0};
  bool isNull() const { return !word[0] && !word[1]; }
  bool operator==(const ads_name&) const = default;
};

enum ResultType : short {
  RTVOID = 5000,
  RTREAL = 5001,
  RTPOINT = 5002,
  RTSHORT = 5003,
  RTANG = 5004,
  RTSTR = 5005,
  RTENAME = 5006,
  RTPICKS = 5007,
  RTORINT = 5008,
  RT3DPOINT = 5009,
  RTLONG = 5010,
  RTLB = 5016,
  RTLE = 5017,
  RTNIL = 5019,
  RTDXF0 = 5020,
  RTT = 5021,
  RTRESBUF = 5023,
  RTBINARY = 5030,
};

struct OdResBuf {
  using Value = std::variant<std::monostate, int64_t, double, OdGePoint3d, OdString, ads_name, std::vector<uint8_t>>;
  int type = RTVOID;  // a ResultType or, below 5000, a DXF group code
  Value value;

  OdResBuf();
  OdResBuf(int type);
  OdResBuf(int type, Value value);
  template <std::integral T>
  OdResBuf(int type, T value) : type(type), value(int64_t(value)) {}
  OdResBuf(int type, double value);
  OdResBuf(int type, const wchar_t* value);
  // Not inline: each source file would compile the functions of std::variant.
  OdResBuf(const OdResBuf&);
  OdResBuf(OdResBuf&&) noexcept;
  OdResBuf& operator=(const OdResBuf&);
  OdResBuf& operator=(OdResBuf&&) noexcept;
  ~OdResBuf();

  // Typed access; returns the fallback for a value of another kind.
  int64_t integer(int64_t fallback = 0) const;  // also accepts a real without decimals
  double real(double fallback = 0) const;       // also accepts an integer
  OdGePoint3d point() const;
  OdString text() const;
  ads_name name() const;
  bool operator==(const OdResBuf&) const;
};
using OdResBufList = std::vector<OdResBuf>;
