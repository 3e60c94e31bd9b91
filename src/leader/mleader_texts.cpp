// The texts of multileaders are found, replaced and converted like all others.
#include "annotation/multileader.h"
#include "text/object_texts.h"

[[maybe_unused]] static const bool known =
    addTextHolder(OdDbMLeader::desc(), {TextHolder::kDimension, true,
                                        [](const OdDbEntity& entity) -> std::vector<OdString> {
                                          const auto& object = static_cast<const OdDbMLeader&>(entity);
                                          if (object.look().content != MLeaderLook::kText) return {};
                                          return {object.contents()};
                                        },
                                        [](OdDbEntity& entity, size_t, const OdString& text) {
                                          return static_cast<OdDbMLeader&>(entity).setContents(text) == eOk;
                                        }});
