import type { Person } from '../people'
import type { Subject } from '../pictures/scene'

/** Short comments that fit any post, or any post of a subject. */
export const REMARKS: Record<Person['language'], Partial<Record<Subject | 'any', string[]>>> = {
  zh: {
    any: [
      '這光線好舒服',
      '收藏了，之後照著練習',
      '背景怎麼做的？好想知道',
      '第二眼才看到細節，厲害',
      '這張可以當桌布了',
      '每次看你的照片都想把相機拿出來',
      '氣氛滿分',
      '顏色好乾淨',
      '已存，謝謝分享 🙌',
    ],
    mecha: ['這個站姿有重量', '關節沒穿幫，佩服', '機體線條好帥', '滲線乾淨到我想重做我那台'],
    girl: ['表情抓得剛剛好', '裙襬好有風', '好想知道她在想什麼'],
    chibi: ['可愛到犯規', '小小的也太有戲', '請問可以領養嗎'],
    kaiju: ['市民已撤離', '好大隻（心理上）'],
    car: ['烤漆好亮，看得到我家燈管'],
    knight: ['披風的皺褶超真'],
    trooper: ['裝備細節好到位'],
    dragon: ['翅膀收在櫃子裡真的放得下嗎'],
  },
  ja: {
    any: [
      '光のまわり方がきれいです',
      '奥のボケが効いていますね',
      'これは保存です',
      '色の組み合わせが好きです',
      '何度も見に来てしまう',
      '空気まで写っている感じ',
      'いい一枚。',
    ],
    mecha: ['足の開きがいい。重心が見える', '影の落ち方が最高です'],
    girl: ['髪の流れが素敵です🌸', 'まなざしがいいですね'],
    chibi: ['かわいい〜', 'うちの子とお友達になってほしい'],
    car: ['映り込みが見事。'],
    ship: ['スケール感がすごい'],
    dragon: ['山の主だ…'],
    kaiju: ['特撮の匂いがします'],
  },
  en: {
    any: [
      'That light though.',
      'Saved this one for reference.',
      'How far back is the background? It melts so nicely.',
      'This made my commute better.',
      'Okay, now I have to reshoot mine.',
      'Lovely depth here.',
      'You can almost hear this one.',
    ],
    mecha: ['The weight in that stance!', 'Panel lines so clean I checked my own and sighed.'],
    knight: ['That cape is doing half the acting.', 'Somebody write this character a ballad.'],
    kaiju: ['He just wants directions.', 'Property values: down. Mood: up.'],
    chibi: ['Too small to be this powerful.'],
    ship: ['Scale sells it. Great haze.'],
    trooper: ['The grit on the boots is a nice touch.'],
    car: ['I would like to hear that engine.'],
    girl: ['The pose reads instantly. Great line.'],
  },
}
