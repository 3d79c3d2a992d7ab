/*
 * Serves each photo from the kept ones when it can and otherwise queues it for a pool of forked
 * processes that grows on demand. A process is idle while its entry in the map is undefined; it
 * takes the oldest waiting job as soon as it has sent a photo back, so each works on one job at a
 * time.
 */
import { fork, type ChildProcess } from 'node:child_process'
import { availableParallelism } from 'node:os'
import { join } from 'node:path'

import { KeptPhotos } from './keptPhotos'
import type { Photo, PhotoOrder } from './photo'

interface Job {
  order: PhotoOrder
  done(photo: Photo): void
  fail(error: Error): void
}

/** Has photos taken by processes of their own, on all processors, while the caller goes on. */
export class Darkroom {
  private readonly kept = new KeptPhotos()
  private readonly waiting: Job[] = []
  private readonly working = new Map<ChildProcess, Job | undefined>()

  async take(order: PhotoOrder): Promise<Photo> {
    const kept = this.kept.find(order)
    if (kept) return kept
    const photo = await this.develop(order)
    this.kept.keep(order, photo)
    return photo
  }

  close(): void {
    // Clearing the map after disconnecting leaves the exit handlers no job to fail, so call this
    // once the pending takes have settled.
    for (const photographer of this.working.keys()) photographer.disconnect()
    this.working.clear()
  }

  private develop(order: PhotoOrder): Promise<Photo> {
    return new Promise((done, fail) => {
      this.waiting.push({ order, done, fail })
      const idle = [...this.working].find(([, job]) => !job)
      if (idle) this.next(idle[0])
      else if (this.working.size < availableParallelism()) this.hire()
    })
  }

  private hire() {
    // Advanced serialization uses structured cloning, which carries the photo's bytes as binary
    // instead of JSON.
    const photographer = fork(join(__dirname, 'photographer.ts'), {
      execArgv: ['--import', 'tsx'],
      serialization: 'advanced',
    })
    photographer.on('message', (photo: Photo) => {
      this.working.get(photographer)?.done(photo)
      this.next(photographer)
    })
    photographer.on('exit', (code) => {
      const job = this.working.get(photographer)
      this.working.delete(photographer)
      job?.fail(new Error(`A photographer ended (${code}) at ${job.order.scene.join(' ')}`))
    })
    this.next(photographer)
  }

  private next(photographer: ChildProcess) {
    const job = this.waiting.shift()
    // An empty queue stores undefined here, and that is what marks the process as idle for
    // develop.
    this.working.set(photographer, job)
    if (job) photographer.send(job.order)
  }
}
