#include "importImages.h"

#include "CameraItem.h"
#include "KXFileOperation.h"

void importImages(const ImageList &images, const BatchProcessor &processor,
    const std::function<void(const BatchProcessorImportOperation::Result &)> &ended)
{
    std::vector<BatchProcessorImportOperation::Source> sources;
    for (const auto &image : images) {
        if (const auto &item = image->cameraFile())
            sources.push_back(
                {image->name(), item->date(), std::bind_front(&CameraItem::download, item), image->path()});
        else
            sources.push_back({.name = image->name(), .path = image->path()});
    }
    if (sources.empty())
        return;
    const auto task = std::make_shared<BatchProcessorImportOperation>(std::move(sources), processor);
    if (ended)
        task->ended = [ended, task = task.get()] { ended(task->result()); };
    KXFileOperation::sharedFileOperation().addFileOperation(task);
}
