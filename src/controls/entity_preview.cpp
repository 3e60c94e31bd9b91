#include "controls/entity_preview.h"

#include "entities/entity.h"

void CKvUiPreviewStatic::setEntity(std::unique_ptr<OdDbEntity> entity) {
  if (entity && m_hWnd) show(std::move(entity));
}
