#include "settings/whole_number.h"

#include "prompts/prompts.h"

HostStatus askWholeNumber(const OdString& prompt, int lowest, int highest, const OdString& refusal, int& value) {
  for (;;) {
    kvedInitGet(kAnyText);
    int number = 0;
    const HostStatus status = kvedGetInt(prompt, number);
    if (status == RTNORM && number >= lowest && number <= highest) {
      value = number;
      return status;
    }
    if (status != RTNORM && status != RTKWORD) return status;
    refuseAnswer(L"%s", refusal);
  }
}
