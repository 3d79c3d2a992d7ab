export const NOT_FOUND = 'P0001 找不到該刊登、無權限、或已結束'

export const OFFER = {
  custom_name: 'Robot',
  price: 500,
  negotiable: true,
  authenticity: 'official',
  trade_methods: ['meetup'],
  meetup_area: '台北市',
}

export const inAnHour = () => new Date(Date.now() + 3_600_000).toISOString()
export const aMomentAgo = () => new Date(Date.now() - 1000).toISOString()
